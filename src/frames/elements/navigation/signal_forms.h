// Frames that open by themselves: each item names a frame and a condition, and the frame is on the screen for as long
// as the condition is not normal, however often the operator closes it.
#pragma once

#include <optional>

#include "base/ticks.h"
#include "frames/kernel/element.h"
#include "frames/window/frame_opener.h"

FRAME_ENUM(TInvokedItemOption, iioAutoSuppress)  // the frame closes when the condition is normal again

struct TCustomInvokedItem : TObj {
    static const TClassInfo Info;

    QString FormName;
    QString Comment;  // empty: its class and its number
    bool Active = true, NormalState = false;
    TSetOf<TInvokedItemOption> Options;

    static QString PlainName(const TClassInfo& itemClass, int index);  // of one without a comment: "FormItem2"
    void Follow(bool state);

private:
    QString FullFormPath() const;
    void KeepFullFormPath(const QString&) {}  // only shown

    std::shared_ptr<TFrameOpener> opener;  // once it has had something to show
    bool isCalling = false;                // the condition is not normal
};

struct TTestedInvokedItem : TCustomInvokedItem {
    static const TClassInfo Info;
};

struct TFormItem : TCustomInvokedItem {
    static const TClassInfo Info;

    TFieldIdentity FieldIdentity{"Condition", 1 << fdtBool};
    std::optional<bool> State = {};  // as the plant has told it
};

template <class TItem>
class TCustomFormInvoker : public TInvisibleElem {
public:
    std::vector<TItem> InvokedItems;
    bool Enabled = true;

protected:
    // A frame that has just opened is left alone for a second.
    bool IsWatching() const { return Enabled && age.Elapsed() > 100; }
    void ItemsSet() {
        age.Start();
        for (size_t i = 0; i < InvokedItems.size(); ++i)
            if (QString& own = InvokedItems[i].Comment;
                own.trimmed().isEmpty() || SameText(own, TItem::PlainName(TItem::Info, int(i))))
                own.clear();
    }

private:
    TTickTimer age;
};

// Every condition is False.
class TTESTEDFormInvoker : public TCustomFormInvoker<TTestedInvokedItem> {
public:
    static const TClassInfo Info;
    void Refresh() override;
};

class TDataSignalForms : public TBound<TCustomFormInvoker<TFormItem>> {
public:
    static const TClassInfo Info;
    void Refresh() override;

protected:
    std::vector<TLink> Links() override;
};
