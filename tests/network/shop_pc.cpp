#include <QApplication>
#include <QSocketNotifier>
#include <iostream>

#include "store/backup_archive.h"
#include "support/linked_pc.h"
#include "support/made_up_shop.h"

// One PC of a shop without its screens, told by its input what to do: shop_in_namespaces.py runs several.

namespace {

void say(const QString& text) { std::cout << text.toStdString() << std::endl; }

struct Worker {
    LinkedPc& pc;

    void obey(const QStringList& words) {
        const QString what = words.value(0), first = words.value(1), rest = words.mid(2).join(' ');
        if (what == "invite") return say(await(pc.link->addPc()).toQr());
        if (what == "join") return join(*JoinInvite::fromQr(first), rest);
        if (what == "code") return join(JoinInvite::typed(first), rest);
        if (what == "admit") return admit();
        if (what == "main") return becomeMain();
        if (what == "backup") return say(await(pc->safetyCopy()));
        if (what == "replace") return replace(first);
        if (what == "stay") pc.link->settleRivalry(first == "1");
        if (what == "aside") pc.link->settleAside(first == "1");
        if (what == "remove") pc.link->removePc(pc.link->pcs().value(first.toInt()).id);
        if (what == "fill") return fill();
        if (what == "job") return say(pc->createJob({}, {}, first).id);
        if (what == "note") pc->addNote(first, rest);
        if (what == "has") {
            const Job* job = pc->job(first);
            return say(job && std::ranges::any_of(job->notes, [&](const NoteEntry& n) { return n.text == rest; }) ? "1" : "0");
        }
        if (what == "photo") await(pc->addPhoto(first, QByteArray(rest.toInt(), 'p'), "jpg"));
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
    void fill() {
        pc->apply(MadeUpShop().build());
        pc->changed();
        say(await(pc->flush()) ? "filled" : "not saved");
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
