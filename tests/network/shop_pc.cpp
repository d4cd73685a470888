#include <QApplication>
#include <QSocketNotifier>
#include <iostream>

#include "store/backup_archive.h"
#include "support/linked_pc.h"
#include "support/made_up_shop.h"
#include "ui/frame/root.h"
#include "ui/pages.h"
#include "ui/shared/shop.h"

// One PC of a shop, told by its input what to do: shop_in_namespaces.py runs several.

namespace {

void say(const QString& text) { std::cout << text.toStdString() << std::endl; }

/// The program's window, with somebody who goes from page to page and notes how long it stood still at most.
class Clicks {
public:
    explicit Clicks(LinkedPc& pc) {
        ui::applyTheme(*qApp);
        ui::setStore(pc.store.get());
        ui::setShopLink(pc.link.get());
        ui::followNetwork(pc.link.get());
        await(ui::readAhead());
        m_window = std::make_unique<ui::Root>();
        m_window->resize(1280, 800);
        m_window->show();
        m_clicks.callOnTimeout([this] {
            using enum ui::Destination;
            constexpr ui::Destination pages[] = {today, jobs, customers, devices, counter, priceList, purchases, reports};
            ui::shellGoTo().set(pages[++m_clicked % std::size(pages)]);
        });
        m_clicks.start(200);
        m_beats.setTimerType(Qt::PreciseTimer);
        m_beats.callOnTimeout([this] { m_longest = std::max(m_longest, m_sinceBeat.restart()); });
        m_sinceBeat.start();
        m_beats.start(5);
    }
    ~Clicks() {
        m_window.reset();
        ui::setShopLink(nullptr);
        ui::setStore(nullptr);
    }
    qint64 longestWait() { return std::exchange(m_longest, 0); }  ///< in milliseconds, since it was last asked

private:
    std::unique_ptr<ui::Root> m_window;
    QTimer m_clicks, m_beats;
    QElapsedTimer m_sinceBeat;
    qint64 m_longest = 0;
    size_t m_clicked = 0;
};

struct Worker {
    LinkedPc& pc;
    std::unique_ptr<Clicks> clicks = {};

    void obey(const QStringList& words) {
        const QString what = words.value(0), first = words.value(1), rest = words.mid(2).join(' ');
        if (what == "invite") return say(await(pc.link->addPc()).toQr());
        if (what == "join") return join(*JoinInvite::fromQr(first), rest);
        if (what == "code") return join(JoinInvite::typed(first), rest);
        if (what == "admit") return admit();
        if (what == "main") return becomeMain();
        if (what == "backup") return say(await(pc->safetyCopy()));
        if (what == "replace") return replace(first);
        if (what == "restore") await(pc->importBackup(first));
        if (what == "bring") await(pc.link->bringBack());
        if (what == "stay") pc.link->settleRivalry(first == "1");
        if (what == "aside") pc.link->settleAside(first == "1");
        if (what == "remove") pc.link->removePc(pc.link->pcs().value(first.toInt()).id);
        if (what == "fill") return fill(first.toInt());
        if (what == "click") clicks = std::make_unique<Clicks>(pc);
        if (what == "waits") return say(QString::number(clicks->longestWait()));
        if (what == "job") return say(pc->createJob({}, {}, first).id);
        if (what == "note") pc->addNote(first, rest);
        if (what == "has") {
            const Job* job = pc->job(first);
            return say(job && std::ranges::any_of(job->notes, [&](const NoteEntry& n) { return n.text == rest; }) ? "1" : "0");
        }
        if (what == "photo") await(pc->addPhoto(first, QByteArray(rest.toInt(), 'p'), "jpg"));
        if (what == "checkin") return checkIn(first.toInt(), rest.toInt());
        if (what == "collect") return collect(first);
        if (what == "paper") return paper(first);
        if (what == "item") return item(first.toInt());
        if (what == "sell") return sell(first, rest.toInt());
        if (what == "stock") return say(QString::number(pc->item(first)->stock));
        if (what == "numbers") return numbers();
        if (what == "save") return say(await(pc->flush()) ? "saved" : "not saved");
        if (what == "records") return say(QString::fromLatin1(sha256Hex(pc.records())));
        if (what == "state") return state();
        if (what == "erase") pc->clearAll();
        if (what == "quit") return QCoreApplication::exit();
        say("ok");
    }

    static QCoro::Task<bool> areSame() { co_return true; }
    QCoro::Task<> joinAndTell(JoinInvite invite, QString name) {
        try {
            co_await pc.link->join(invite, name, {[](const QString& digits) { say("digits " + digits); }, areSame});
            say("joined");
        } catch (const std::exception& error) {
            say(QString("refused ") + error.what());
        }
    }
    void join(const JoinInvite& invite, const QString& name) { joinAndTell(invite, name); }

    void becomeMain(const QByteArray& identity = {}) {
        await(pc.link->becomeMain(identity));
        say("main");
    }
    void replace(const QString& backup) {
        await(pc->importBackup(backup));
        becomeMain(factsOfBackup(backup).mainIdentity);
    }
    void admit() {
        becomes([&] { return bool(pc.link->view().pending); });
        const JoinRequestPtr request = pc.link->view().pending;
        say(request ? request->digits : "nobody");
        pc.link->answerJoin(request, true);
    }
    /// With the usual shop, or with a busy one after so many years, which also has its photos.
    void fill(int years) {
        const ShopData shop = MadeUpShop(years ? ShopSize::after(years) : ShopSize()).build();
        QDir().mkpath(pc->mediaDir());
        for (const QString& name : mediaIn(shop))
            if (QFile file(pc->mediaFile(name)); file.open(QFile::WriteOnly)) file.write(name.toUtf8());
        pc->apply(shop);
        pc->changed();
        say(await(pc->flush()) ? "filled" : "not saved");
    }
    /// A new job, which names its photos from the first moment on.
    void checkIn(int photos, int bytes) {
        QList<JobPhoto> taken;
        for (int i = 0; i < photos; ++i) taken << JobPhoto{.file = await(pc->saveMedia(QByteArray(bytes, 'p'), "photo", "jpg"))};
        const Customer customer{.id = newId(), .name = "Customer " + newId(), .email = "customer@example.com"};
        pc->upsertCustomer(customer);
        const Job job = pc->createJob(customer.id, {}, "Screen");
        pc->editJob(job.id, [&](Job& j) { j.photos = taken; });
        say(job.id);
    }
    void collect(const QString& jobId) {
        pc->addLine(jobId, {.description = "Screen", .qty = 1, .unitPrice = 100});
        pc->setStatus(jobId, JobStatus::ready);
        pc->handOver(jobId, Payment{.amount = pc->balance(*pc->job(jobId)), .method = "Cash"});
        say(jobId);
    }
    /// The numbers that the customer gets to see: as the screens do, it waits for the main computer while that can be reached.
    void paper(const QString& id) {
        QString numbers;
        becomes(
            [&] {
                const Job* job = pc->job(id);
                numbers = job ? job->number + ' ' + job->invoiceNumber : pc->sales().find(id)->number;
                return !numbers.contains("T-") || !pc->canUseMain();
            },
            5);
        say(numbers.trimmed() + (pc->canUseMain() ? " reachable" : " alone"));
    }
    void item(int stock) {
        const PriceItem item{.id = newId(), .name = "Cable", .price = 5, .trackStock = true, .stock = stock};
        pc->upsertItem(item);
        say(item.id);
    }
    void sell(const QString& item, int count) {
        const Sale sale =
            pc->createSale({{.description = "Cable", .qty = double(count), .unitPrice = 5, .itemId = item}}, "Cash");
        say(sale.id);
    }
    /// How many sales there are, and how many different real numbers they have.
    void numbers() {
        QSet<QString> real;
        for (const Sale& sale : pc->sales())
            if (!AppStore::isTempNumber(sale.number)) real << sale.number;
        say(QString("%1 %2").arg(pc->sales().size()).arg(real.size()));
    }
    void state() {
        const LinkView& view = pc.link->view();
        const int connection = view.connection ? int(*view.connection) : -1;
        say(QString("%1 %2 %3 %4 %5 %6")
                .arg(int(view.role))
                .arg(connection)
                .arg(view.waiting)
                .arg(view.connectedPcs)
                .arg(view.aside)
                .arg(int(!view.rival.isEmpty())));
    }
};

}  // namespace

int main(int argc, char** argv) {
    QApplication app(argc, argv);
    LinkedPc pc(QString::fromLocal8Bit(argv[1]));
    Worker worker{pc};
    QSocketNotifier input(0, QSocketNotifier::Read);
    QObject::connect(&input, &QSocketNotifier::activated, [&] {
        std::string line;
        if (!std::getline(std::cin, line)) return QCoreApplication::exit();
        try {
            worker.obey(QString::fromStdString(line).split(' '));
        } catch (const std::exception& error) {
            say(QString("refused ") + error.what());
        }
    });
    say("ready");
    return QApplication::exec();
}
