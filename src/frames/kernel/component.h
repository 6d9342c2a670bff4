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
class TRefBase;

class TComponent : public TObj {
public:
    static const TClassInfo Info;

    TComponent() = default;
    TComponent(const TComponent&) = delete;
    virtual ~TComponent();

    const TClassInfo& Class() const { return *info; }

    QString Name;  // unique in the frame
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

    // One property by its dotted name, as the inspector and the tests use it. Set throws when the value does not suit,
    // and gives false for a name that this component has not.
    bool Set(QStringView path, const TValue& v);
    TValue Get(QStringView path);

    bool IsReading() const { return reading; }  // its frame is being read: setters draw no conclusions yet
    bool IsDesigning() const { return designing; }
    void SetReading(bool on) { reading = on; }
    void SetDesigning(bool on) { designing = on; }

    // The life of an element, in this order. A frame binds when the connection comes, again after every loss, and
    // refreshes many times a second; both go to children before parents.
    virtual void Loaded() {}  // the whole tree has been read, or the designer has placed it
    virtual void Bind() {}
    virtual void Unbind() {}  // the values are gone: keep the look
    virtual void Refresh() {}
    virtual void Changed() {}  // a property was set, or a component that it refers to changed

    virtual TMenuRows MenuRows() { return {}; }  // the operator's right click
    virtual QString DetailFrame() const { return {}; }
    virtual TMenuRows DesignRows() { return {}; }
    virtual bool WantsDesignMouse() const { return false; }  // edits itself in the designer
    virtual void CheckDesign(QStringList& /*problems*/) {}
    virtual bool IsStored() const { return true; }  // stands in the frame file

    // Properties that this component has not: written back as they were read.
    TNodeProps Carried;

protected:
    void TellReferrers();  // calls Changed of whoever refers to this one

private:
    friend class TClassInfo;
    friend class TRefBase;

    const TClassInfo* info = &Info;
    TComponent* parent = nullptr;
    std::vector<std::unique_ptr<TComponent>> children;
    std::vector<TRefBase*> referrers;
    bool reading = false, designing = false;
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
