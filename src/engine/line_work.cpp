#include "engine/line_work.h"

#include <algorithm>
#include <vector>

namespace {

thread_local std::vector<TLineWorker*> lineWorkers;

}  // namespace

TLineWorker::~TLineWorker() {
    std::erase(lineWorkers, this);
}

void TLineWorker::AskForLineWork() {
    if (std::ranges::find(lineWorkers, this) == lineWorkers.end()) lineWorkers.push_back(this);
}

void EndLineWork() {
    lineWorkers.clear();
}

bool DoLineWork() {
    for (TLineWorker* worker : lineWorkers) worker->WorkOnLine();
    return !lineWorkers.empty();
}
