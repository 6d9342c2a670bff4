#include "frames/elements/navigation/signal_forms.h"

#include "base/text.h"
#include "frames/window/frame_files.h"

QString TCustomInvokedItem::PlainName(const TClassInfo& itemClass, int index) {
    return StripClassPrefix(QString::fromLatin1(itemClass.Name)) + QString::number(index);
}

void TCustomInvokedItem::Follow(bool state) {
    if (!Active) return;
    const bool wasCalling = std::exchange(isCalling, state != NormalState);
    if (isCalling) {
        if (!opener) opener = std::make_shared<TFrameOpener>();
        opener->SetFormName(FormName);
        opener->ShowUnasked(!wasCalling);
    } else if (opener && Options.Has(iioAutoSuppress)) {
        opener->CloseForm();
    }
}

QString TCustomInvokedItem::FullFormPath() const {
    return FindFrameFile(FormName);
}

void TTESTEDFormInvoker::Refresh() {
    if (!IsWatching()) return;
    for (TTestedInvokedItem& item : InvokedItems) item.Follow(false);
}

std::vector<TLink> TDataSignalForms::Links() {
    std::vector<TLink> links;
    for (TFormItem& item : InvokedItems) {
        item.State.reset();
        const auto take = [&item](const TFieldValue& v) { item.State = v.Raw != 0; };
        links.push_back(TLink(item.FieldIdentity.FittingPath(), take).OrNone());
    }
    return links;
}

void TDataSignalForms::Refresh() {
    TBound::Refresh();
    if (!IsWatching() || !IsConnected() || !IsFollowing()) return;
    for (TFormItem& item : InvokedItems) item.Follow(item.State.value_or(item.NormalState));
}

const TClassInfo TCustomInvokedItem::Info = PublishedObject(
    "TCustomInvokedItem",
    {
        P<&TCustomInvokedItem::FormName>("FormName"),
        P<&TCustomInvokedItem::FullFormPath, &TCustomInvokedItem::KeepFullFormPath>("FullFormPath").ReadOnly(),
        P<&TCustomInvokedItem::Comment>("Comment"),
        P<&TCustomInvokedItem::Active>("Active"),
        P<&TCustomInvokedItem::NormalState>("NormalState"),
        P<&TCustomInvokedItem::Options>("Options"),
    });
const TClassInfo TTestedInvokedItem::Info{"TTestedInvokedItem", &TCustomInvokedItem::Info, nullptr, {}};
const TClassInfo TFormItem::Info{
    "TFormItem", &TCustomInvokedItem::Info, nullptr, {P<&TFormItem::FieldIdentity>("FieldIdentity")}};

const TClassInfo TTESTEDFormInvoker::Info = Published<TTESTEDFormInvoker>(
    "TTESTEDFormInvoker", TInvisibleElem::Info,
    {
        P<&TTESTEDFormInvoker::InvokedItems, &TTESTEDFormInvoker::ItemsSet>("InvokedItems"),
        P<&TTESTEDFormInvoker::Enabled>("Enabled"),
    });
const TClassInfo TDataSignalForms::Info =
    Published<TDataSignalForms>("TDataSignalForms", TInvisibleElem::Info,
                                {
                                    P<&TDataSignalForms::InvokedItems, &TDataSignalForms::ItemsSet>("InvokedItems"),
                                    P<&TDataSignalForms::Enabled>("Enabled"),
                                });
