// A component of a frame: a plain object with a name, a parent and published properties. It is never a widget itself,
// so a thousand labels cost one window, and the designer, the clipboard and the tests handle them without one.
//
// Components are made by their class (TDataBarGraph::Info.New(), or Add<TDataBarGraph>(parent)). The constructor only
// sets values, since every class also keeps a fresh one for its defaults: whatever registers, subscribes or opens
// something waits for Loaded or Bind.
#pragma once

#include "frames/kernel/menu.h"
#include "frames/kernel/types.h"

class TFrame;
class TPlantOverlay;
class TRefBase;

class TComponent : public TObj {
public:
    static const TClassInfo Info;

    TComponent();
    TComponent(const TComponent&) = delete;
    virtual ~TComponent();

    const TClassInfo& Class() const { return *info; }

    QString Name;                      // unique in the frame
    void Rename(const QString& name);  // throws EValue for one that is taken or that no file can hold
    qint32 Tag = 0;

    TComponent* Parent() const { return parent; }
    TComponent& Root();
    TFrame* Frame();  // null outside a frame
    const std::vector<std::unique_ptr<TComponent>>& Children() const { return children; }
    TComponent* Find(QStringView name);  // here and below
    template <class F>
    void ForEach(F&& f) {  // this one first, then the whole tree below it in file order
        f(*this);
        for (const auto& c : children) c->ForEach(f);
    }

    TComponent& Add(std::unique_ptr<TComponent> child, int at = -1);
    std::unique_ptr<TComponent> Take(TComponent& child);

    // One property by its dotted name, as the engineer has it. Set throws when the value does not suit, and gives false
    // for a name that this component has not.
    bool Set(QStringView path, const TValue& v);
    TValue Get(QStringView path);
    // A change by the engineer, which takes effect at once: the component is laid out, shown and bound anew. Set comes
    // here, and so do the designer's verbs that change members themselves.
    void Edit(const std::function<void()>& change);
    TNodeProps StoredProps() const;  // in the designer without what the plant has changed (plant_overlay.h)

    bool IsReading() const { return reading; }  // its frame is being read: setters draw no conclusions yet
    bool IsDesigning() const { return designing; }
    void SetReading(bool on) { reading = on; }
    void SetDesigning(bool on) { designing = on; }

    // The life of an element, in this order. A frame binds when the connection comes, again after every loss, and
    // refreshes many times a second, but not in the designer; both go to children before parents. Each of these may
    // make and free components.
    virtual void Loaded() {}        // the whole tree has been read, or the designer has placed it
    virtual void ForgetValues() {}  // before every Bind: back to the look without the plant
    virtual void Bind() {}
    virtual void Unbind() {}  // the link is lost: keep the look
    virtual void Refresh() {}
    virtual void TakeLocks() {}  // the newest of what locks and hides it: an order asks before the frame refreshes
    virtual void Changed() {}    // a property was set, or a component that it refers to changed

    void BindAnew();                                  // forgets, looks its names up in the project, and binds
    void LeavePlant();                                // unbinds
    bool IsFollowing() const { return following; }    // between these two
    virtual bool IsUnbound() const { return false; }  // the plant lacks what it needs: it gives no orders
    virtual bool IsWaiting() const { return false; }  // unbound only until the server has told its values
    virtual bool IsBlank() const { return false; }    // it has no value of the plant to show; never in the designer

    virtual TMenuRows MenuRows() { return {}; }  // the operator's right click
    virtual QString DetailFrame() const { return {}; }
    virtual TMenuRows DesignRows() { return {}; }
    virtual bool WantsDesignMouse() const { return false; }  // edits itself in the designer
    virtual void CheckDesign(QStringList& /*problems*/) {}
    // What it names and cannot show, where the names are no TStoredName: the designer tells it at each bind.
    virtual QStringList LostBindings() { return {}; }
    virtual bool IsStored() const { return true; }  // stands in the frame file

    // A value of the file that the designer could not take. It is written back in place of what the property would
    // store, until the engineer sets or changes that property.
    struct TRefused {
        TNodeProp Read;
        TValue Instead;  // what the property stored after the reading
    };
    std::vector<TRefused> Refused;

protected:
    virtual void ApplyEdit(const std::function<void()>& change) { change(); }
    void TellReferrers();  // calls Changed of whoever refers to this one

    // For one that keeps lists of its children. The last two work in one pass, and without ChildTaken.
    virtual void ChildTaken(TComponent&) {}
    void SortChildren(const std::function<int(TComponent&)>& rank);  // equal ones keep their order
    void FreeChildren(const std::function<bool(TComponent&)>& isUnwanted);

private:
    friend class TClassInfo;
    friend class TComponentPtr;
    friend class TRefBase;

    const TClassInfo* info = &Info;
    TComponent* parent = nullptr;
    std::vector<std::unique_ptr<TComponent>> children;
    std::vector<TRefBase*> referrers;
    std::shared_ptr<TComponent*> self;       // for TComponentPtr; made when the first one is
    std::unique_ptr<TPlantOverlay> overlay;  // once it has been bound in the designer
    bool reading = false, designing = false, following = false;
    bool busy = false;  // being bound or edited
};

// Points to a component across a call that may free it, and is null then.
class TComponentPtr {
public:
    TComponentPtr(TComponent* c = nullptr);

    TComponent* Get() const { return self ? *self : nullptr; }
    TComponent* operator->() const { return Get(); }
    TComponent& operator*() const { return *Get(); }
    explicit operator bool() const { return Get() != nullptr; }

private:
    std::shared_ptr<TComponent*> self;
};

template <class T>
std::unique_ptr<T> New() {
    T* made = dynamic_cast<T*>(T::Info.New().release());
    Assert(made, QStringLiteral("A class without an Info of its own"));
    return std::unique_ptr<T>(made);
}
template <class T>
T& Add(TComponent& parent) {
    return static_cast<T&>(parent.Add(New<T>()));
}
template <class T>
T* As(TComponent* c) {
    return c && c->Class().Is(T::Info) ? static_cast<T*>(c) : nullptr;
}

// A property that names another component of the frame. It empties itself when that one goes, and tells its owner.
class TRefBase {
public:
    explicit TRefBase(TComponent& owner) : owner(owner) {}
    TRefBase(const TRefBase&) = delete;
    ~TRefBase() { Link(nullptr); }

    TComponent* Target() const { return target; }
    TValue Stored() const;

protected:
    void Link(TComponent* to);
    void Read(const TValue& v, const TClassInfo& wanted);

    TComponent& owner;

private:
    friend class TComponent;
    TComponent* target = nullptr;
};

template <class T>
class TRef : public TRefBase {
public:
    using TRefBase::TRefBase;

    T* Get() const { return static_cast<T*>(Target()); }
    T* operator->() const { return Get(); }
    explicit operator bool() const { return Target() != nullptr; }
    TRef& operator=(T* to) {
        Link(to);
        return *this;
    }
    void Read(const TValue& v) { TRefBase::Read(v, T::Info); }
};

template <class T>
struct TTypeOf<TRef<T>> {
    static const TType& Type() {
        static const TType type{tkRef, T::Info.Name, 0, 0, {}, &T::Info};
        return type;
    }
    static TValue Put(const TRef<T>& v) { return v.Stored(); }
    static void Take(TRef<T>& to, const TValue& v) { to.Read(v); }
};
