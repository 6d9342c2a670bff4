#include "frames/kernel/block_facts.h"

#include "base/errors.h"
#include "base/format.h"
#include "engine/project.h"
#include "frames/kernel/data_source.h"

namespace {

TProject* ConnectedProject() {
    return IsConnected() ? DataSource()->Project() : nullptr;
}

}  // namespace

std::optional<TBlockFacts> BlockFacts(QStringView fbName) {
    TProject* project = ConnectedProject();
    if (!project) return {};
    const TProjectDataLock locked(*project);
    const TFB* fb = project->FindFBByPath(fbName);
    if (!fb) return {};
    return TBlockFacts{fb->Comment, fb->Index};
}

QString ReferredBlock(QStringView fbName, QStringView reference) {
    TProject* project = ConnectedProject();
    if (!project) return {};
    const TProjectDataLock locked(*project);
    const TFB* fb = project->FindFBByPath(fbName);
    const TFBAddr address = fb ? fb->RefAt(fb->TypeInfo().RefNamed(reference)) : TFBAddr();
    const TFB* referred = address ? fb->Device()->FBByAddr(address) : nullptr;
    return referred ? project->GetFullFBName(referred) : QString();
}

void RequireBlock(const TFbName& fb, QStringView message) {
    if (!fb.IsEmpty() && !DataSource()->FbNumber(fb.Name)) throw EError(Format(message, fb.Name));
}

QString Either(const TFbName& fb, QStringView name, QStringView other) {
    return fb.Field(DataSource()->Find(fb.Field(name)) >= 0 ? name : other);
}
