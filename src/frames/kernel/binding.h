// How elements reach the plant. An element names what it shows and where the values go; everything else happens here:
//
//     std::vector<TLink> TDataBarGraph::Links() {
//         return {{FbName.Field(u"XT"), &Value}, {FbName.Field(u"XBmin"), &Min}, {FbName.Field(u"XBmax"), &Max}};
//     }
//
// Values that arrive in the background only raise a version; the frame's refresh pass asks every element, and one whose
// values are the same costs a few comparisons.
#pragma once

#include "exchange/field_value.h"
#include "frames/kernel/component.h"

class TProject;

// The plant as screens see it during one connection. Tags are numbers that hold from Bind to Unbind; -1 is no tag.
class TDataSource {
public:
    virtual ~TDataSource() = default;

    virtual bool IsConnected() const = 0;
    virtual bool IsSimulation() const = 0;

    virtual int Find(QStringView path) const = 0;  // "K1.Mill.Level.XT"
    virtual TStorage Kind(int tag) const = 0;
    virtual quint32 Version(int tag) const = 0;  // another one after each change
    virtual TFieldValue Value(int tag) const = 0;
    // Values written without sending wait for the next one that is sent, and travel with it.
    virtual bool Write(int tag, const TFieldValue& v, bool send) = 0;

    // The loaded project; blocks are known by name and by a number that stays when they are renamed (0: none).
    virtual bool HasProject() const = 0;
    virtual int FbNumber(QStringView name) const = 0;
    virtual QString FbName(int number) const = 0;
    virtual TFBKey FbType(int number) const = 0;
    virtual QString FieldName(int number, QStringView field) const = 0;  // as the block spells it; empty: none
    virtual QStringList Commands(int number) const = 0;
    virtual QString Unit(int number) const = 0;            // of measure, as shown behind the value
    virtual void ShowDetail(QStringView fbName) = 0;       // the block's property form
    virtual TProject* Project() const { return nullptr; }  // for elements that read blocks themselves
};

TDataSource* DataSource();                        // null until a program has one
TDataSource* SetDataSource(TDataSource* source);  // returns the one before

class TDataSourceScope {
public:
    explicit TDataSourceScope(TDataSource* source) : before(SetDataSource(source)) {}
    ~TDataSourceScope() { SetDataSource(before); }
    TDataSourceScope(const TDataSourceScope&) = delete;

private:
    TDataSource* before;
};

// Frames and others who hold on to tags are told of every new connection (true), and of its loss (false): the numbers
// of the tags are void then.
class TTagNotify {
public:
    explicit TTagNotify(std::function<void(bool)> tell);
    ~TTagNotify();
    TTagNotify(const TTagNotify&) = delete;

private:
    friend void NotifyTags(bool connected);
    std::function<void(bool)> tell;
};
void NotifyTags(bool connected);

inline bool IsConnected() {
    return DataSource() && DataSource()->IsConnected();
}
// Without a connection, a tag or the right to write it, nothing happens.
void WriteTag(QStringView path, double number, bool send = true);
void WriteTag(QStringView path, const QString& text, bool send = true);
TFieldValue ReadTag(QStringView path);  // of unknown kind when there is none

enum TLinkKind : quint8 {
    lkFollow,  // read at bind and after each change
    lkAlong,   // a change alone does nothing: read when another value changes
};

// One value that an element shows, and where it goes.
struct TLink {
    QString Path;
    std::function<void(const TFieldValue&)> Take;
    TLinkKind Kind = lkFollow;
    bool IsNeeded = false;  // without this tag the whole element stays unbound

    TLink(QString path, std::function<void(const TFieldValue&)> take, TLinkKind kind = lkFollow)
        : Path(std::move(path)), Take(std::move(take)), Kind(kind) {}
    template <class T>
    requires std::is_arithmetic_v<T> TLink(QString path, T* to, TLinkKind kind = lkFollow)
        : TLink(
              std::move(path), [to](const TFieldValue& v) { *to = T(v.Number()); }, kind) {}
    TLink(QString path, QString* to, TLinkKind kind = lkFollow)
        : TLink(
              std::move(path), [to](const TFieldValue& v) { *to = v.ToText(); }, kind) {}

    TLink Needed() const {
        TLink l = *this;
        l.IsNeeded = true;
        return l;
    }
};

class TBinding {
public:
    bool Bind(std::vector<TLink> links);  // true when a tag was found; its value has been taken
    void Unbind() { subs.clear(); }
    bool Refresh(bool stopsAtMissing);  // true when a value was taken
    bool IsBound() const { return !subs.empty(); }
    bool Has(size_t link) const { return link < subs.size() && subs[link].Tag >= 0; }

private:
    struct TSub {
        int Tag;
        quint32 Seen;
        TLink Link;
    };
    std::vector<TSub> subs;
};

// A painter that follows the plant.
template <std::derived_from<TComponent> TPainter>
class TBound : public TPainter {
public:
    void Bind() override {
        if (!IsConnected()) return binding.Unbind();
        if (binding.Bind(Links())) ValuesTaken();
        this->Changed();
    }
    void Unbind() override { binding.Unbind(); }
    void Refresh() override {
        if (!binding.Refresh(StopsAtMissing())) return;
        ValuesTaken();
        this->Changed();
    }

protected:
    virtual std::vector<TLink> Links() = 0;  // asked only while there is a connection
    virtual void ValuesTaken() {}            // something that hangs on several values is worked out here
    // Some elements look no further than the first value that the block has not; the rest then waits for those before.
    virtual bool StopsAtMissing() const { return false; }
    const TBinding& Binding() const { return binding; }

private:
    TBinding binding;
};

// The whole frame. What goes wrong in one element is reported with its name, and the others go on.
void BindAll(TComponent& root);
void UnbindAll(TComponent& root);
void RefreshAll(TComponent& root);
