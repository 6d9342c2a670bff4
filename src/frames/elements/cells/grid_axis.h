// The columns of a table, or its rows: their sizes, and which of them are in view. Line 0 is the heading and always is;
// the others scroll by whole lines. A rule of one pixel follows each.
#pragma once

#include <vector>

class TGridAxis {
public:
    struct TLine {
        int Index, Start, Size;
        int End() const { return Start + Size; }  // where its rule is
    };

    void SetSizes(std::vector<int> lineSizes);  // of two lines at least
    void SetView(int viewStart, int viewLength);
    void ScrollTo(int line);          // makes it the first behind the heading, as far as there is more to see
    int FirstToShow(int line) const;  // what to scroll to, by the shortest way, to see this line whole

    int Count() const { return int(sizes.size()); }
    int First() const { return first; }
    int LastFirst() const { return lastFirst; }  // 1 when all are in view
    int Page() const;                            // how many lines a page key moves
    const std::vector<TLine>& InView() const { return inView; }
    const TLine* Find(int line) const;  // null while it is out of view
    int LineAt(int pixel) const;        // -1 where there is none

private:
    int FirstEndingWith(int line) const;

    std::vector<int> sizes{0, 0};
    int start = 0, length = 0;
    int first = 1, lastFirst = 1;
    std::vector<TLine> inView;
};
