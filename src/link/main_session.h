#pragma once
#include "link/main_host.h"

/// A member that is connected.
struct MainHost::Session {
    Session(std::shared_ptr<Wire> wire, const PcEntry& pc)
        : wire(wire), link(wire, pc.key, SealedWire::End::main), pcId(pc.id), name(pc.name) {}

    /// `begun` as in SealedWire::send().
    void say(const char* type, const std::function<void(JsonWriter&)>& more = {}, QByteArray begun = {}) {
        const auto fields = [&](JsonWriter& json) {
            json.key("type").value(type);
            if (!nonce.isEmpty()) json.key("nonce").value(nonce);
            if (more) more(json);
        };
        link.send(fields, std::move(begun));
    }

    const std::shared_ptr<Wire> wire;
    SealedWire link;
    const QString pcId, name;
    QString nonce;           ///< of its greeting, until it was answered
    MemberPlace place;       ///< when it came
    bool isEarlier = false;  ///< its version of the program keeps no former names for papers
    QList<qint64> numbers;   ///< the next ones of each series, as it knows them
    QStringList records;     ///< its oldest ones, by id
    QString run;             ///< of its program
    bool sentAll = false;    ///< before it was closed
    int aside = 0;           ///< records that it has and this main computer lost
    Pause holds;             ///< ends once it says that it still holds its folder, or is gone
};
