// The plant as screens see it. A program installs one source; elements follow it through their links (binding.h) and
// write to it through orders (order.h).
#pragma once

#include <functional>
#include <span>

#include <QStringList>

#include "base/datetime.h"
#include "engine/field_value.h"

class TProject;
class TTagSession;

struct TTagWrite {
    int Tag;
    TFieldValue Value;
};

// Tags are numbers that hold during one connection; -1 is no tag.
class TDataSource {
public:
    virtual ~TDataSource() = default;

    virtual bool IsConnected() const = 0;
    virtual bool IsSimulation() const = 0;

    virtual int Find(QStringView path) const = 0;  // "K1.Mill.Level.XT"
    virtual TStorage Kind(int tag) const = 0;
    virtual bool IsWritable(int tag) const = 0;
    virtual quint32 Version(int tag) const = 0;    // another one after each change; 0 while the plant has told no value
    virtual TFieldValue Value(int tag) const = 0;  // of unknown kind while there is none
    virtual TDateTime Time(int /*tag*/) const { return 0; }  // of its last change, by the plant's clock; 0: unknown
    virtual TDateTime PlantTime() const { return Now(); }    // as the master server told it last

    // The loaded project; blocks are known by name and by a number that stays when they are renamed (0: none).
    virtual bool HasProject() const = 0;
    virtual int FbNumber(QStringView name) const = 0;
    virtual QString FbName(int number) const = 0;
    virtual TFBKey FbType(int number) const = 0;
    virtual QString FieldName(int number, QStringView field) const = 0;  // as the block spells it; empty: none
    virtual QStringList Commands(int number) const = 0;
    virtual QString Unit(int number) const = 0;                     // of measure, as shown behind the value
    virtual void ShowDetail(QStringView fbName) = 0;                // the block's property form
    virtual TProject* Project() const { return nullptr; }           // for elements that read blocks themselves
    virtual const TTagSession* Session() const { return nullptr; }  // for those who list all tags

private:
    friend class TPlantOrder;
    // The values travel together. The source tells the operator when the server does not confirm them, and calls
    // confirmed, if there is one, when it does.
    virtual void Write(std::span<const TTagWrite> values, std::function<void()> confirmed) = 0;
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

inline bool IsConnected() {
    return DataSource() && DataSource()->IsConnected();
}
TFieldValue ReadTag(QStringView path);  // of unknown kind when there is none
TStorage KindOfTag(QStringView path);   // known also while the plant has told no value; fdtUnknown: no such tag
// The same, and a field that has no tag is read from its block, which holds what the project was loaded with.
TFieldValue ReadField(QStringView path);
bool IsWritableTag(QStringView path);
// The access level of whoever sits at the screen; an operator's while there is no connection.
inline TSecureMode OperatorLevel() {
    return TSecureMode(std::min<quint32>(ReadTag(u"SYSTEM.SecureMode").Raw, smEditor));
}

// Every connection has a number of its own, so that what began under one is not finished under the next.
enum class TConnectionNo : quint32 { None };
TConnectionNo PresentConnection();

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

// Logs a text unless one with this key has been logged since the connection last changed: what fails at every refresh,
// or in a hundred elements alike, is told once.
void LogOnce(const QString& key, const QString& text, quint8 level);
bool WasLogged(const QString& key);
