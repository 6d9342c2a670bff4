#include "frames/elements/cells/grid_axis.h"

#include <algorithm>

void TGridAxis::SetSizes(std::vector<int> lineSizes) {
    sizes = std::move(lineSizes);
    for (int& size : sizes) size = std::max(size, 0);
    SetView(start, length);
}

void TGridAxis::SetView(int viewStart, int viewLength) {
    start = viewStart, length = viewLength;
    lastFirst = FirstEndingWith(Count() - 1);
    ScrollTo(first);
}

void TGridAxis::ScrollTo(int line) {
    first = std::clamp(line, 1, lastFirst);
    inView.clear();
    for (int index = 0, at = start; index < Count() && at < start + length; index = index ? index + 1 : first) {
        inView.push_back({index, at, sizes[size_t(index)]});
        at = inView.back().End() + 1;
    }
}

int TGridAxis::FirstEndingWith(int line) const {
    int room = length - (sizes[0] + 1) - sizes[size_t(line)];
    while (line > 1 && (room -= sizes[size_t(line - 1)] + 1) >= 0) --line;
    return line;
}

int TGridAxis::FirstToShow(int line) const {
    return std::clamp(first, FirstEndingWith(line), line);
}

int TGridAxis::Page() const {
    const auto whole = std::ranges::count_if(
        inView, [&](const TLine& line) { return line.Index > 0 && line.End() <= start + length; });
    return std::max(int(whole), 1);
}

const TGridAxis::TLine* TGridAxis::Find(int line) const {
    const auto found = std::ranges::lower_bound(inView, line, {}, &TLine::Index);
    return found != inView.end() && found->Index == line ? &*found : nullptr;
}

int TGridAxis::LineAt(int pixel) const {
    const auto found = std::ranges::lower_bound(inView, pixel, {}, &TLine::End);
    return found != inView.end() && pixel >= start && pixel < start + length ? found->Index : -1;
}
