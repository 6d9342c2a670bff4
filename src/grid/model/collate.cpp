#include "grid/model/collate.h"

#include <array>

namespace {

// A letter that the table lacks takes this weight and three more bytes with its number.
constexpr quint8 foreign = 255;

struct TWeights {
    std::array<quint8, 0x10000> Of{};

    TWeights() {
        Of.fill(foreign);
        for (int c = 0; c < 32; ++c) Of[c] = 1;
        quint8 next = 2;
        for (QChar c :
             QStringView(u" \u00A0_-\u00AD\u2013\u2014,;:!?./\\|'`\"\u2018\u2019\u201C\u201D\u201E\u00AB\u00BB()[]{}"
                         u"\u00A7\u00B6@*&#%\u2030^~$\u20AC\u00A9\u00AE\u2122\u00B0\u00B1\u00B5\u00B7\u2022\u2020\u2021"
                         u"\u2026+<=>\u2116"
                         u"0123456789abcdefghijklmnopqrstuvwxyz"
                         u"абвгґдђѓеёєжзѕиіїйјклљмнњопрстћќуўфхцчџшщъыьэюя")) {
            Of[c.unicode()] = next;
            Of[c.toUpper().unicode()] = next++;
        }
    }
};

const TWeights weights;

void AppendForeignKey(QStringView text, std::vector<quint64>& words) {
    quint64 word = 0;
    int room = 64;
    const auto put = [&](int byte) {
        room -= 8;
        word |= quint64(byte) << room;
        if (room == 0) words.push_back(std::exchange(word, 0)), room = 64;
    };
    for (QChar c : text) {
        const quint8 w = weights.Of[c.unicode()];
        put(w);
        if (w != foreign) continue;
        const char16_t number = c.toCaseFolded().unicode();
        put(1 + (number >> 14));
        put(1 + ((number >> 7) & 127));
        put(1 + (number & 127));
    }
    words.push_back(word);
}

}  // namespace

int CompareTexts(QStringView a, QStringView b) {
    const qsizetype common = std::min(a.size(), b.size());
    for (qsizetype i = 0; i < common; ++i) {
        if (a[i] == b[i]) continue;
        const int wa = weights.Of[a[i].unicode()], wb = weights.Of[b[i].unicode()];
        if (wa != wb) return wa - wb;
        if (wa == foreign)
            if (const int d = a[i].toCaseFolded().unicode() - b[i].toCaseFolded().unicode()) return d;
    }
    return a.size() < b.size() ? -1 : a.size() > b.size();
}

void AppendTextKey(QStringView text, std::vector<quint64>& words) {
    const size_t start = words.size();
    const qsizetype size = text.size();
    const char16_t* letters = text.utf16();
    for (qsizetype i = 0; i <= size; i += 8) {
        quint64 word = 0;
        const int here = int(std::min<qsizetype>(8, size - i));
        for (int k = 0; k < here; ++k) {
            const quint8 w = weights.Of[letters[i + k]];
            if (w == foreign) [[unlikely]] {
                words.resize(start);
                return AppendForeignKey(text, words);
            }
            word = word << 8 | w;
        }
        words.push_back(here == 0 ? 0 : word << (8 - here) * 8);
    }
}
