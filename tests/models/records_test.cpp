#include "models/records.h"

#include <gtest/gtest.h>

#include "support/chance.h"

namespace {

struct Note {
    QString id;
    int text = 0;
    bool operator==(const Note&) const = default;
};

std::vector<Note> notesOf(const Records<Note>& records) { return {records.begin(), records.end()}; }

class RecordsTest : public testing::Test, protected Chance {
protected:
    void change(int step) {
        const int at = below(records.size() + 1);
        const Note added{QString::number(step), step};
        const auto place = plain.begin() + at;
        const int what = below(10);
        if (what < 3) {
            records.append(added);
            plain.push_back(added);
        } else if (what < 5) {
            records.insert(at, added);
            plain.insert(place, added);
        } else if (place == plain.end()) {
            return;
        } else if (what < 7) {
            records.edit(place->id)->text = place->text = step;
        } else if (what < 9) {
            records.remove(place->id);
            plain.erase(place);
        } else {
            const auto isGone = [&](const Note& note) { return note.text % 50 == step % 50; };
            EXPECT_EQ(records.removeIf(isGone), int(std::erase_if(plain, isGone)));
        }
    }

    Records<Note> records;
    std::vector<Note> plain;  ///< the same without any art
};

/// Lists of several blocks, with changes at their borders, too.
TEST_F(RecordsTest, ACopyStaysAndAFollowerHearsOfEachChange) {
    for (int i = -700; i < 0; ++i) plain.push_back(records.append({QString::number(i), i}));
    Records<Note> copy, followed;
    std::vector<Note> copied, heard;
    for (int step = 0; step < 2000; ++step) {
        change(step);
        ASSERT_EQ(notesOf(records), plain) << step;
        ASSERT_EQ(notesOf(copy), copied) << step;
        if (const Note& any = oneOf(records); any.id != "none") ASSERT_EQ(records.find(any.id), &any);
        if (maybe(50)) {
            heard.resize(plain.size());
            followed.follow(records, [&](int place) { heard[size_t(place)] = records.at(place); });
            ASSERT_EQ(heard, plain) << step;
        }
        if (maybe(5)) {
            copy = records;
            copied = plain;
        }
    }
}

}  // namespace
