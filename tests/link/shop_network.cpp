#include "link/shop_network.h"

#include "link/message.h"
#include "models/json_read.h"

namespace {

QList<RecordChange> changesIn(const boost::json::object& o, const char* key) {
    const auto* list = o.if_contains(key);
    return list ? changesFrom(*list) : QList<RecordChange>();
}

}  // namespace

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

void MemberPc::push() {
    atWork();
    if (!line || !line->welcomed) return;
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
    if (const auto* all = o.if_contains("snapshot"))
        sync->resumeWith(readSnapshot(all->get_object()), seq, models::texts(o.if_contains("taken")));
    else if (seq > 0)
        sync->resume(changesIn(o, "changes"), seq);
    else
        sync->receive(changesIn(o, "changes"), models::texts(o.if_contains("ack")), models::texts(o.if_contains("rejected")));
    line->welcomed = true;
    push();
}

void MainPc::start() {
    Pc::start();
    numbers = std::make_unique<NumberMap>(folder.path());
    file = std::make_unique<JournalFile>(folder.filePath(JournalFile::fileName));
    journal = await(file->open(DateTime::now()));
    sync = std::make_unique<MainSync>(*store, *journal, *numbers, id, recordsIn(*journal, store->data()));
}

void MainPc::kill() {
    sync.reset();
    store->setLinkState({});
    Pc::kill();
    lines.clear();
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
    lines.removeIf([&](const auto& line) { return line->device == member.id; });
    member.line = std::make_shared<Line>(Line{member.id});
    lines << member.line;
    const qint64 known = member.sync->lastSeq();
    member.line->down.push_back(writeMessage([&](JsonWriter& out) {
        out.key("seq").value(journal->lastSeq());
        if (journal->reaches(known)) return write(out.key("changes"), journal->since(known));
        writeSnapshot(out.key("snapshot"), store->data());
        out.key("taken").value(journal->takenFrom(member.id));
    }));
}

void MainPc::hear(const std::shared_ptr<Line>& line) {
    if (!lines.contains(line) || line->up.empty()) return;
    const boost::json::value parsed = parseJson(std::string_view(line->up.front()));
    line->up.pop_front();
    if (publish()) {
        const Acceptance answer = sync->accept(line->device, line->device, changesIn(parsed.get_object(), "changes"));
        moment();
        if (publish(line.get(), answer)) return;
    }
    lines.removeOne(line);  // blocked
}

ShopNetwork::ShopNetwork(int count) {
    setClock([] { return (now = now + std::chrono::microseconds(7)).toLocal() + ahead; });
    main.start();
    for (int i = 0; i < count; ++i) {
        members.push_back(std::make_unique<MemberPc>("member" + QString::number(i)));
        members.back()->start();
    }
}

void ShopNetwork::connect(MemberPc& member) {
    disconnect(member);
    main.welcome(member);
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
        all += edit.key.collection + "/" + edit.key.id + (edit.before.isNull() ? " is not there" : edit.now.isNull() ? " is gone" : "") + "\n";
        if (edit.before.isNull() || edit.now.isNull()) continue;
        const boost::json::value ours = parseJson(std::string_view(edit.before)), theirs = parseJson(std::string_view(edit.now));
        for (const auto& field : ours.as_object())
            if (const auto* value = theirs.as_object().if_contains(field.key()); !value || *value != field.value())
                all += QString::fromStdString("  " + std::string(field.key()) + ": " + serialize(field.value()) + "\n  here: " +
                                              (value ? serialize(*value) : "none") + "\n");
    }
    return all.toStdString();
}
