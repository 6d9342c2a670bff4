// The one door through which screens write to the plant:
//
//     TPlantOrder order(*this);
//     if (order.Confirm(akWarning, u"Подтверждаете ввод?"_s))
//         order.Set(FbName.Field(u"EdVal"), Value).Set(FbName.Field(u"Command"), 1).Send();
//
// An order goes whole to the fields that it names, under the connection at which the operator began it, or it goes
// nowhere and he is told why. Whether he may give it is judged at the moment of sending: a question, a list or a menu
// may have stood open while his right went. An element in the designer sends nothing and says nothing.
#pragma once

#include <variant>

#include <QTimer>

#include "base/ask.h"
#include "base/ticks.h"
#include "frames/kernel/component.h"
#include "frames/kernel/data_source.h"

// Runs the handler of a click or a key, and shows what goes wrong in it. Orders made inside count as begun with it,
// also after a question. Who opens a menu or a list notes the connection then, and hands it in when a line is chosen.
void Operate(const std::function<void()>& handler, TConnectionNo began = PresentConnection());

class TPlantOrder {
public:
    // An element whose edit or drag stands open for a while makes the order when that begins, and keeps it.
    explicit TPlantOrder(TComponent& from);

    bool CanGo() const { return !IsMute() && Obstacle().isEmpty(); }
    bool Check() const;                                          // the same; if not, tells the operator
    bool Confirm(TAskKind kind, const QString& question) const;  // Check, then Yes or No

    // A condition of its own, beside that the element can be seen and used: a level of access, a bit of a menu mask. It
    // reads the plant, and may use the element.
    TPlantOrder& While(std::function<bool()> isAllowed);

    // The values travel in this order. A field without a name, which the engineer left empty, is left out.
    TPlantOrder& Set(const QString& path, double number);
    TPlantOrder& Set(const QString& path, const QString& text);
    bool Send();  // true when it is on its way

private:
    friend class THeldField;
    struct TField {
        QString Path;
        std::variant<double, QString> Value;
    };

    bool IsMute() const;
    QString Obstacle() const;  // empty when there is none
    static QString Write(const std::vector<TField>& wanted, std::function<void()> confirmed = {});

    TComponentPtr from;
    TConnectionNo began;
    bool wasUsable;  // the menu of a locked element still gives orders
    std::function<bool()> isAllowed;
    std::vector<TField> fields;
};

// A field that has another value for as long as a button is held. That value must never stay in the controller, so a
// release is no order and asks nobody's right: it also goes from a button that has meanwhile been locked, hidden or
// closed with its frame. After a quick click it waits for a few cycles of the plant, whose programs would miss the
// press, and until the plant has told that back, but no longer than a second. One that the server has not confirmed is
// owed, and the element calls Release again at its next bind. If the element is gone by then, the release goes out by
// itself.
class THeldField {
public:
    explicit THeldField(TComponent& owner);
    ~THeldField();

    bool Press(const QString& path, double value);    // an order like any other
    void Release(const QString& path, double value);  // without a word when it can't go
    bool IsHeld() const { return isHeld; }            // by a press that was sent
    bool IsReleaseOwed() const { return !isHeld && presses.IsReleaseOwed(); }

private:
    // How many presses were sent, and the last of them whose release was confirmed; the answer may outlive the element.
    struct TPresses {
        int Sent = 0;
        std::shared_ptr<int> Released = std::make_shared<int>(0);
        TPlantOrder::TField Normal = {};  // as it was released last

        bool IsReleaseOwed() const { return Sent != *Released; }
        void Release() const;
    };
    static void ReleaseForTheGone(const TPresses& presses);
    bool IsToldBack() const;

    TComponent& owner;
    bool isHeld = false;
    TPresses presses;
    TPlantOrder::TField pressed = {};  // the last one, and what the plant had told by then
    quint32 toldBefore = 0;
    TTickTimer since;  // the last press
    QTimer waiting;    // for the plant to tell it back
};
