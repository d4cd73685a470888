#include "util/typos.h"

#include <algorithm>
#include <vector>

#include "util/text_key.h"

bool isTypoOf(const QString& typed, const QString& meant) {
    constexpr int lettersForOne = 5;  // in which one may be wrong
    const QString a = textKey(typed), b = textKey(meant);
    const int most = int(std::max(a.size(), b.size())) / lettersForOne;
    // How many letters have to change, by how much of `b` is read. A swap is one change.
    std::vector<int> before, last(size_t(b.size()) + 1), now(last);
    for (size_t j = 0; j < last.size(); ++j) last[j] = int(j);
    for (int i = 1; i <= a.size(); ++i) {
        now[0] = i;
        for (int j = 1; j <= b.size(); ++j) {
            const size_t at = size_t(j);
            now[at] = std::min({last[at] + 1, now[at - 1] + 1, last[at - 1] + (a[i - 1] != b[j - 1])});
            if (i > 1 && j > 1 && a[i - 1] == b[j - 2] && a[i - 2] == b[j - 1]) now[at] = std::min(now[at], before[at - 2] + 1);
        }
        before = std::exchange(last, now);
    }
    return last.back() <= most;
}
