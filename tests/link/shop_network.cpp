#include "link/shop_network.h"

#include <QDirIterator>

#include "link/link_state.h"
#include "link/message.h"
#include "models/json_read.h"

namespace {

QList<RecordChange> changesIn(const boost::json::object& o, const char* key) {
    const auto* list = o.if_contains(key);
    return list ? changesFrom(*list) : QList<RecordChange>();
}

QList<qint64> rowsIn(const boost::json::object& o) { return ::Message{{{"journal", o.at("journal")}}, {}}.numbers("journal"); }

void copyFolder(const QString& from, const QString& to) {
    for (QDirIterator all(from, QDir::Files | QDir::Hidden, QDirIterator::Subdirectories); all.hasNext();) {
        const QString file = all.next(), target = QDir(to).filePath(QDir(from).relativeFilePath(file));
        QDir().mkpath(QFileInfo(target).path());
        QFile::copy(file, target);
    }
}

void copyMedia(Pc& from, Pc& to, const QStringList& names) {
    QDir().mkpath(to.store->mediaDir());
    for (const QString& name : names) QFile::copy(from.store->mediaFile(name), to.store->mediaFile(name));
}

}  // namespace

void Pc::keepCopy() {
    copy = std::make_unique<QTemporaryDir>();
    copyFolder(folder.path(), copy->path());
}

void Pc::putBack() {
    if (!copy) return;
    kill();
    for (const QFileInfo& file : QDir(folder.path()).entryInfoList(QDir::AllEntries | QDir::Hidden | QDir::NoDotAndDotDot))
        file.isDir() ? QDir(file.filePath()).removeRecursively() : QFile::remove(file.filePath());
    copyFolder(copy->path(), folder.path());
    diskFull = false;
    ShopNetwork::now = ShopNetwork::now + std::chrono::hours(2);  // meanwhile
    start();
}

QSet<QString> Pc::files() const {
    const QStringList names = QDir(store->mediaDir()).entryList(QDir::Files);
    return {names.begin(), names.end()};
}

int Pc::term() const { return LinkState::load(folder.path()).term; }

void Pc::setTerm(int term) {
    LinkState state = LinkState::load(folder.path());
    state.term = term;
    state.save(folder.path());
}

void Pc::atWork() const { ShopNetwork::ahead = ahead; }

void Pc::start() {
    atWork();
    store = await(AppStore::openIn(folder.path()));
    if (store->readOnly()) await(store->takeOver());  // the lock of the run that was killed
}

void MemberPc::start() {
    Pc::start();
    sync = std::make_unique<MemberSync>(*store, id);
    save();
    store->setMemberClient(this);
}

void MemberPc::kill() {
    store->setLinkState({});  // nothing more is written
    sync.reset();
    store->setLinkState({});
    Pc::kill();
    line.reset();
}

/// The counter is on the disk before a number is used.
QString MemberPc::nextTempNumber() {
    QFile counter(folder.filePath("counter"));
    counter.open(QFile::ReadWrite);
    const int number = counter.readAll().toInt() + 1;
    counter.resize(0);
    counter.seek(0);
    counter.write(QByteArray::number(number));
    return temporaryNumber(id, number);
}

void MemberPc::push() {
    atWork();
    if (!line || !line->welcomed) return;
    for (const RecordChange& change : sync->toPush()) {
        const QStringList files = sync->newMediaOf(change);
        copyMedia(*this, line->main, files);
        for (const QString& file : files) line->main.sync->noteUpload(id, file);
    }
    const QList<RecordChange> changes = sync->push();
    if (!changes.isEmpty()) line->up.push_back(writeMessage([&](JsonWriter& out) { write(out.key("changes"), changes); }));
}

void MemberPc::hear() {
    atWork();
    if (!line || line->down.empty()) return;
    const boost::json::value parsed = parseJson(std::string_view(line->down.front()));
    line->down.pop_front();
    const boost::json::object& o = parsed.get_object();
    const qint64 seq = o.contains("seq") ? o.at("seq").to_number<qint64>() : 0;
    const auto* changed = o.if_contains("changed");
    if (const auto* all = o.if_contains("snapshot")) {
        const ShopData copy = readSnapshot(all->get_object());
        if (sync->lastSeq() > 0 && lacksRecordsOf(copy, store->data())) kept << store->data();
        sync->resumeWith(copy, seq, models::texts(o.if_contains("taken")),
                         changed ? std::optional(models::texts(changed)) : std::nullopt, changesIn(o, "before"));
        sync->setRows(rowsIn(o));
    } else if (seq > 0) {
        if (sync->wouldLoseEdits(changesIn(o, "changes"))) {
            lostEdits = true;
            kept << store->data();
        }
        sync->resume(changesIn(o, "changes"), seq);
        sync->setRows(rowsIn(o));
    } else
        sync->receive(changesIn(o, "changes"), models::texts(o.if_contains("ack")), models::texts(o.if_contains("rejected")));
    if (const auto* now = o.if_contains("term"); now && now->to_number<int>() != term() && save()) setTerm(now->to_number<int>());
    line->welcomed = true;
    copyMedia(line->main, *this, missingMedia(store->data(), store->mediaDir()));
    push();
}

void MainPc::start() {
    Pc::start();
    numbers = std::make_unique<NumberMap>(folder.path());
    file = std::make_unique<JournalFile>(folder.filePath(JournalFile::fileName));
    journal = await(file->open(DateTime::now()));
    sync = std::make_unique<MainSync>(*store, *journal, *numbers, id, recordsIn(*journal, store->data()));
    if (journal->entries().isEmpty() && !sync->dataMissing())  // it begins before anybody works there
        sync->publish(sync->find(DateTime::now().toUtc()));
}

void MainPc::kill() {
    sync.reset();
    store->setLinkState({});
    Pc::kill();
    lines.clear();
}

void MainPc::replace() {
    LinkState state = LinkState::load(folder.path());
    state.seqBefore = journal->lastSeq();
    ++state.term;
    state.save(folder.path());
    kill();
    for (const char* file : {JournalFile::fileName, NumberMap::fileName}) QFile::remove(folder.filePath(file));
    start();
}

bool MainPc::publish(Line* asker, const Acceptance& answer) {
    atWork();
    if (sync->dataMissing()) return false;
    const MainSync::Found found = sync->find(DateTime::now().toUtc());
    moment();
    if (!found.changes.isEmpty() && !save()) return false;
    moment();
    const QList<RecordChange> entries = sync->publish(found);
    if (!diskFull) await(file->save(*journal));
    moment();
    for (const auto& line : lines)
        if (!entries.isEmpty() || line.get() == asker)
            line->down.push_back(writeMessage([&](JsonWriter& out) {
                write(out.key("changes"), entries);
                if (line.get() != asker) return;
                out.key("ack").value(answer.acknowledged);
                out.key("rejected").value(answer.refused);
            }));
    return true;
}

void MainPc::welcome(MemberPc& member) {
    if (!publish()) return;
    lines.removeIf([&](const auto& line) { return line->pcId == member.id; });
    sync->dropUnnamedUploads(member.id);
    member.line = std::make_shared<Line>(Line{*this, member.id});
    lines << member.line;
    const qint64 known = member.sync->lastSeq();
    if (known > 0 && !journal->reaches(known)) {
        const Counters next = countersOf(member.store->settings());
        sync->raiseNumbers({next.begin(), next.end()});
    }
    member.line->down.push_back(writeMessage([&](JsonWriter& out) {
        out.key("seq").value(journal->lastSeq());
        out.key("term").value(term());
        write(out.key("journal"), journal->latestRows());
        if (journal->reaches(known) && !member.sync->lacksFields()) return write(out.key("changes"), journal->since(known));
        writeSnapshot(out.key("snapshot"), store->data());
        sync->tellWithFullCopy(out, member.id, {known, member.sync->rows(), member.term()}, LinkState::load(folder.path()));
    }));
}

void MainPc::hear(const std::shared_ptr<Line>& line) {
    if (!lines.contains(line) || line->up.empty()) return;
    const boost::json::value parsed = parseJson(std::string_view(line->up.front()));
    line->up.pop_front();
    if (publish()) {
        const Acceptance answer = sync->accept(line->pcId, line->pcId, changesIn(parsed.get_object(), "changes"));
        moment();
        if (publish(line.get(), answer)) return;
    }
    lines.removeOne(line);  // blocked
}

ShopNetwork::ShopNetwork(int count) {
    setClock([] { return (now = now + std::chrono::microseconds(7)).toLocal() + ahead; });
    main.start();
    members.resize(size_t(count));
    for (auto& member : members) replace(member);
}

void ShopNetwork::replace(std::unique_ptr<MemberPc>& member, bool isSame) {
    auto next = std::make_unique<MemberPc>("member" + QString::number(joined++));
    if (member) {
        main.lines.removeIf([&](const auto& line) { return line->pcId == member->id; });
        main.sync->dropUnnamedUploads(member->id);
        member->atWork();
        if (const QByteArray unsent = isSame ? member->sync->unsent() : QByteArray(); !unsent.isEmpty()) {
            next->Pc::start();
            next->store->editRecords([&](ShopData& data) { data.link = MemberSync::comingBack(unsent, next->id); });
            next->store->saveQuietly();
            next->save();
            copyMedia(*member, *next, member->sync->mediaOfEdits());
            next->Pc::kill();
        }
        member->kill();
    }
    member = std::move(next);
    member->start();
}

void ShopNetwork::connect(MemberPc& member, MainPc& to) {
    disconnect(member);
    to.welcome(member);
}

void ShopNetwork::makeTwin() {
    twin = std::make_unique<MainPc>(main.id);
    copyFolder(main.folder.path(), twin->folder.path());
    now = now + std::chrono::hours(1);
    twin->start();
}

MemberPc& ShopNetwork::joinTwin() {
    for (const auto& member : members)
        if (member->line && &member->line->main == twin.get()) disconnect(*member);
    twin->sync->bringBack();
    const qint64 shared = twin->journal->lastSharedWith(main.journal->latestRows());
    const LastWord last = twin->sync->lastWord(shared > 0 ? shared : LinkState::load(main.folder.path()).seqBefore);
    const auto edits = editsBetween(last.records, twin->store->data());
    auto member = std::make_unique<MemberPc>("member" + QString::number(joined++));
    twin->sync.reset();
    twin->store->setLinkState({});
    twin->store->editRecords([&](ShopData& data) { data.link = MemberSync::carriedOver(member->id, last.seq, edits, {}); });
    twin->diskFull = false;
    twin->store->saveQuietly();
    twin->save();
    copyFolder(twin->folder.path(), member->folder.path());
    twin->kill();
    twin.reset();
    main.setTerm(main.term() + 1);
    member->start();
    members.push_back(std::move(member));
    return *members.back();
}

void ShopNetwork::settle() {
    for (const auto& member : members) connect(*member);
    for (bool busy = true; busy;) {
        busy = false;
        for (const auto& member : members) {
            member->push();
            for (; !member->line->up.empty() || !member->line->down.empty(); busy = true)
                member->line->up.empty() ? member->hear() : main.hear(member->line);
        }
        busy |= !main.sync->find(now).changes.isEmpty();
        main.publish();
    }
}

std::string ShopNetwork::difference(const Pc& pc) const {
    QString all;
    for (const RecordEdit& edit : editsBetween(main.store->data(), pc.store->data())) {
        const char* where = edit.before.isNull() ? " is only here: " : edit.now.isNull() ? " is missing here: " : "";
        all += edit.key.collection + "/" + edit.key.id + where +
               (edit.before.isNull() ? edit.now
                : edit.now.isNull()  ? edit.before
                                     : "") +
               "\n";
        if (edit.before.isNull() || edit.now.isNull()) continue;
        const boost::json::value ours = parseJson(std::string_view(edit.before)), theirs = parseJson(std::string_view(edit.now));
        for (const auto& field : ours.as_object())
            if (const auto* value = theirs.as_object().if_contains(field.key()); !value || *value != field.value())
                all += QString::fromStdString("  " + std::string(field.key()) + ": " + serialize(field.value()) +
                                              "\n  here: " + (value ? serialize(*value) : "none") + "\n");
    }
    return all.toStdString();
}
