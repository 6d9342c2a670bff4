// How elements reach the plant. An element names what it shows and where the values go; everything else happens here:
//
//     std::vector<TLink> TDataBarGraph::Links() {
//         return {TLink(FbName.Field(u"XT"), &Value).Needed(), {FbName.Field(u"XBmax"), &Max}};
//     }
//
// Values that arrive in the background only raise a version; the frame's refresh pass asks every element, and one whose
// values are the same costs a few comparisons.
#pragma once

#include <bit>
#include <cmath>

#include "frames/kernel/component.h"
#include "frames/kernel/data_source.h"

class TControl;

// A field may be of another kind than the element expects: what does not fit a whole member is cut to its range.
template <class T>
T NumberAs(double v) {
    if constexpr (std::integral<T> && !std::same_as<T, bool>) {
        using TLimits = std::numeric_limits<T>;
        if (!(v > double(std::numeric_limits<qint32>::min()) - 1 && v < double(TLimits::max()) + 1))
            return v > 0 ? TLimits::max() : TLimits::min();
        return T(qint64(v));  // a mask with its highest bit set comes as a negative number
    } else {
        return T(v);
    }
}

// The plant has told no value, or one that is no number: a quotient of two zeros, a broken sensor.
inline bool LacksValue(const TFieldValue& v) {
    return v.Kind == fdtUnknown || (v.Kind == fdtFloat && std::isnan(std::bit_cast<float>(v.Raw)));
}

enum TLinkKind : quint8 {
    lkFollow,  // read at bind and after each change
    lkAlong,   // a change alone does nothing: read when another value changes
};

// One value that an element shows, and where it goes. A member that is given by its address gets its own value back
// before the next bind, so nothing of one project is left standing in the next.
struct TLink {
    QString Path;
    std::function<void(const TFieldValue&)> Take = {};  // none: the element only writes the field
    std::function<void()> Restore = {};
    TLinkKind Kind = lkFollow;
    bool IsNeeded = false;  // without this tag the whole element stays unbound, and blank
    bool IsLock = false;    // hangs on it whether the operator may use the element
    bool MayLack = false;   // the element knows what to show while the plant has not told this value

    explicit TLink(QString path) : Path(std::move(path)), Kind(lkAlong) {}
    TLink(QString path, std::function<void(const TFieldValue&)> take, TLinkKind kind = lkFollow)
        : Path(std::move(path)), Take(std::move(take)), Kind(kind) {}
    template <class T, class = std::enable_if_t<std::is_arithmetic_v<T> || std::same_as<T, QString>>>
    TLink(QString path, T* to, TLinkKind kind = lkFollow) : Path(std::move(path)), Kind(kind) {
        Restore = [to, own = *to] { *to = own; };
        Take = [to](const TFieldValue& v) {
            if constexpr (std::same_as<T, QString>)
                *to = v.ToText();
            else
                *to = NumberAs<T>(v.Number());
        };
    }

    // A value that the element reads by itself.
    static TLink Read(QString path) {
        return {std::move(path), [](const TFieldValue&) {}, lkAlong};
    }

    TLink Needed() const {
        TLink l = *this;
        l.IsNeeded = true;
        return l;
    }
    TLink Lock() const {
        TLink l = *this;
        l.IsLock = true;
        return l;
    }
    TLink OrNone() const {
        TLink l = *this;
        l.MayLack = true;
        return l;
    }
};

// The plant locks or hides a control: it can be used, or is seen, while the field is `on`. In the designer always.
TLink EnabledWhile(TControl& control, QString path, bool on = true);
TLink VisibleWhile(TControl& control, QString path, bool on = true);

// A server may tell some values late or never. An element waits until all that it shows have come: half of them would
// make a picture that is wrong. What it only writes need not come.
class TBinding {
public:
    // True when every needed tag was found, at least one of all, and their values have come; they have been taken then.
    bool Bind(const TComponent& owner, std::vector<TLink> links);
    void Unbind() { isBound = false; }  // the values stay
    void Forget();
    // True when a value was taken, or when the element must bind anew: it has no values then.
    bool Refresh(bool stopsAtMissing);
    void TakeLocks() const;  // which the next refresh takes again, with the others
    bool IsBound() const { return isBound && !isWaiting; }
    bool IsWaiting() const { return isWaiting; }
    bool HasValues() const { return !subs.empty() && !isWaiting; }
    bool LacksNumber() const { return lackingNumbers > 0; }  // what the element shows hangs on one that is none
    bool Has(size_t link) const { return link < subs.size() && subs[link].Tag >= 0; }

private:
    struct TSub {
        int Tag;
        quint32 Seen;
        TLink Link;
        bool LacksNumber = false;

        bool IsShown() const { return Tag >= 0 && Link.Take; }
    };
    bool LacksValues() const;
    void TakeValue(TSub& s);

    std::vector<TSub> subs;
    bool isBound = false;
    bool isWaiting = false;  // for a value that the plant has not told
    int lackingNumbers = 0;
};

void BindOne(TComponent& c);  // and those of its children that are not bound yet

// A painter that follows the plant. Until it has values it is blank: the frame calls PaintBlank in place of Paint.
template <std::derived_from<TComponent> TPainter>
class TBound : public TPainter {
public:
    void ForgetValues() override {
        binding.Forget();
        TPainter::ForgetValues();
    }
    void Bind() override {
        this->Changed();  // blank, should Links throw
        if (binding.Bind(*this, Links())) ValuesTaken();
        this->Changed();
    }
    void Unbind() override { binding.Unbind(); }
    void Refresh() override {
        if (!binding.Refresh(StopsAtMissing())) return;
        if (!binding.HasValues()) return BindOne(*this);
        ValuesTaken();
        this->Changed();
    }
    void TakeLocks() override { binding.TakeLocks(); }
    bool IsUnbound() const override { return !binding.IsBound(); }
    bool IsWaiting() const override { return binding.IsWaiting(); }
    bool IsBlank() const override { return (!binding.HasValues() || binding.LacksNumber()) && !this->IsDesigning(); }

protected:
    virtual std::vector<TLink> Links() = 0;  // asked only while there is a connection
    // Something that hangs on several values is worked out here. This is also the place for BindAnew, when a value
    // changes which links there are; a link's Take is not, for its list is in use.
    virtual void ValuesTaken() {}
    // Some elements look no further than the first value that the block has not; the rest then waits for those before.
    virtual bool StopsAtMissing() const { return false; }
    const TBinding& Binding() const { return binding; }

private:
    TBinding binding;
};

// The whole frame. What goes wrong in one element is logged with its name, and the others go on.
void BindAll(TComponent& root);
void UnbindAll(TComponent& root);
void RefreshAll(TComponent& root);

// For a catch block around a call into an element: logs the exception, once a connection.
void LogElementFault(QStringView what, const TComponent* element, const std::exception& e);
