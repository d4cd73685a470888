#include "models/time_entry.h"

#include "models/record_codec.h"

template <>
struct Codec<TimeEntry> {
    static TimeEntry blank() { return {.id = {}, .start = {}}; }
    static constexpr auto fields = std::tuple(field("id", &TimeEntry::id, OwnId), field("person", &TimeEntry::person),
                                              field("start", &TimeEntry::start), field("end", &TimeEntry::end, OmitDefault),
                                              field("note", &TimeEntry::note), field("edited", &TimeEntry::edited, OmitDefault));
};
TL_CODEC(TimeEntry)

template <>
struct Codec<ActivityEntry> {
    static ActivityEntry blank() { return {.at = {}}; }
    static constexpr auto fields =
        std::tuple(field("at", &ActivityEntry::at), field("user", &ActivityEntry::user), field("text", &ActivityEntry::text));
};
TL_CODEC(ActivityEntry)
