#include "blocks/cement/basins/calc_thread.h"

#include <algorithm>
#include <mutex>

#include "base/log.h"
#include "base/text.h"

namespace {

// The library has one set of pointers and arrays for the whole process, so all complexes take turns. What it is lent
// stands here, where its pointers never dangle.
std::mutex mixingTurn;
TBlendJob lentJob;
std::array<TPoolRecord*, PoolCount> lentPoolPointers;

struct TLentArrays {
    TUseMode* UseModes = nullptr;
    float* Volumes = nullptr;
};

std::optional<TLentArrays> Lend(const TMixingEntries& library, const TBlendJob& job) {
    lentJob = job;
    for (size_t i = 0; i < lentPoolPointers.size(); ++i)
        lentPoolPointers[i] = int(i) < job.BasinCount ? &lentJob.Pools[i] : nullptr;
    if (!library.PutPoolsPtr(lentPoolPointers.data())) return {};
    const TLentArrays arrays{library.GetBlendCompUseMode(), library.GetBlendV()};
    if (!arrays.UseModes || !arrays.Volumes) return {};
    std::ranges::copy(job.UseModes, arrays.UseModes);
    std::ranges::copy(job.Volumes, arrays.Volumes);
    return arrays;
}

}  // namespace

bool OfferPools(const TMixingEntries& library, const TBlendJob& job) {
    const std::scoped_lock turn(mixingTurn);
    return Lend(library, job).has_value();
}

TOptCalcThread::TOptCalcThread(const TMixingEntries& library, TPoolBlendEntry* entry, const TBlendJob& job)
    : Job(job), worker([this, library, entry] {
          try {
              Execute(library, entry);
          } catch (...) {
              LogMessage(u"TOptCalcThread.Execute: исключение в библиотеке mixing"_s, llError);
          }
          terminated = true;
          terminated.notify_all();
      }) {}

void TOptCalcThread::Execute(const TMixingEntries& library, TPoolBlendEntry* entry) {
    const std::scoped_lock turn(mixingTurn);
    const std::optional<TLentArrays> arrays = Lend(library, Job);
    if (!arrays) return;
    library.PutTCardPtr(&lentJob.Card);
    Result = entry(TBlendJob::ResultPool);
    Job.Pools = lentJob.Pools;
    std::copy_n(arrays->Volumes, Job.Volumes.size(), Job.Volumes.begin());
}
