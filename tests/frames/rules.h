// The rules that every screen element is held to. Each takes a class from the registry and needs no word about it:
// every name that the class publishes is pointed into a plant that has whatever field is asked for.
//
//     TEST(ElementRules, …) { ForEachElementClass(Rules::DesignStoresNoLiveState); }
//
// A room that registers classes of its own calls ForEachElementClass(Rules::All) after it has done so.
#pragma once

#include <gtest/gtest.h>
#include <random>

#include <QApplication>
#include <QComboBox>
#include <QKeyEvent>
#include <QLineEdit>

#include "frames/elements/cell_table.h"
#include "frames/elements/cells/image_cells.h"
#include "frames/elements/cells/text_cells.h"
#include "frames/kernel/registry.h"
#include "frames/stage.h"

namespace Rules {

// Makes each field of the block "K.A.B" when it is asked for. Fields have the usual kinds of their names, the others
// the one that the test tries; Level says whether they are high or low.
class TYieldingPlant : public TFakePlant {
public:
    explicit TYieldingPlant(TStorage kind) : kind(kind) {
        Blocks[7] = {u"K.A.B"_s, {u"F"_s}, {u"Пуск"_s, u"Стоп"_s}, u"т/ч"_s, {fkUlu, 1}};
    }

    bool HasBlock = true;

    void SetLevel(double to) {
        level = to;
        for (const QString& path : std::as_const(made)) Fill(path);
    }
    int Find(QStringView path) const override {
        if (!HasBlock || !path.startsWith(u"K.A.B.")) return -1;
        if (TFakePlant::Find(path) < 0) {
            auto& self = const_cast<TYieldingPlant&>(*this);
            self.made << path.toString();
            self.Fill(path.toString());
        }
        return TFakePlant::Find(path);
    }
    int FbNumber(QStringView name) const override { return HasBlock ? TFakePlant::FbNumber(name) : 0; }

private:
    void Fill(const QString& path) {
        const QString field = path.section(u'.', -1);
        if (field == u"Ilock")
            Set(path, level > 1, fdtBool);
        else if (field == u"Enabled" || field == u"Visible")
            Set(path, level <= 1, fdtBool);
        else if (field == u"Command")
            Set(path, 0, fdtLong);
        else if (field == u"MenuMask" || field == u"Permit")
            Set(path, 3, fdtLong);
        else if (field == u"XBmax" || field == u"XBH")
            Set(path, 100 + level);
        else if (field == u"XBmin" || field == u"XBL")
            Set(path, -level);
        else if (field == u"Items" || kind == fdtStr)
            Set(path, Format(u"а%d;б/в/", int(level)));
        else
            Set(path, kind == fdtBool ? level > 0 : level, kind);
    }

    const TStorage kind;
    double level = 1;
    QStringList made;
};

constexpr TStorage Kinds[] = {fdtBool, fdtByte, fdtLong, fdtFloat, fdtStr};

// Gives every name of the object the plant's block or its field; false when it has no names.
inline bool PointNames(TComponent& c, const TClassInfo& info, const QString& prefix = {}) {
    bool any = false;
    for (const TProp* p : info.Props()) {
        const QString name = prefix + QLatin1StringView(p->Name);
        const TType& type = p->Type();
        if (p->Inner) any |= PointNames(c, *type.Class, name + u'.');
        if (&type == &TTypeOf<TFbName>::Type()) any |= c.Set(name, u"K.A.B 7"_s);
        if (&type == &TTypeOf<TFieldName>::Type()) any |= c.Set(name, u"K.A.B.F 7"_s);
        if (&type == &TTypeOf<TDataPath>::Type()) any |= c.Set(name, u"K.A.B.F"_s);
    }
    return any;
}

// A kind of cell stands as "Cell" in the middle of the table "E".
inline QByteArray FrameWithCell(const TClassInfo& info, bool* hasNames) {
    const TTableText table = TTableText{{20, 280}, {15, 90}}.Cell(1, 1, QString::fromLatin1(info.Name), u"Cell"_s);
    auto frame = New<TFrame>();
    ReadTree(*frame, ReadTextForm(table.Frame()), {.IsDesigning = true});
    const bool named = PointNames(*frame->Find(u"Cell"), info);
    if (hasNames) *hasNames = named;
    PointNames(*frame->Find(u"Infos"), frame->Find(u"Infos")->Class());
    return WriteTextForm(StoreFile(*frame));
}

// The file of a frame with the element "E" on it, as the designer would save it.
inline QByteArray FrameWith(const TClassInfo& info, bool* hasNames = nullptr) {
    if (info.Is(TCustomCellInfo::Info)) return FrameWithCell(info, hasNames);
    auto frame = New<TFrame>();
    frame->SetBounds({0, 0, 320, 320});
    TComponent& e = ReadInto(*frame, {.Class = QString::fromLatin1(info.Name), .Name = u"E"_s}, {.IsDesigning = true});
    const bool named = PointNames(e, info);
    if (hasNames) *hasNames = named;
    e.Set(u"Items.Strings", TValueList{{u"один"_s, u"два"_s, u"три"_s}});
    return WriteTextForm(StoreFile(*frame));
}

// A frame in an active window, an operator who says Yes, and the plant.
struct TScene {
    TScene(const TClassInfo& info, TStorage kind, bool isDesigning = false, bool isConnected = true) : Plant(kind) {
        File = FrameWith(info, &HasNames);
        Plant.Connected = isConnected;
        Frame = ReadFrame(File, {.IsDesigning = isDesigning});
        Frame->Open(&Window);
        Window.resize(Frame->Width, Frame->Height);
        Window.show();
        Window.activateWindow();
        QApplication::processEvents();
    }
    ~TScene() { Frame.reset(); }

    TControl* Control() const { return As<TControl>(Frame->Find(u"E")); }
    TComponent& Tried() const { return *Frame->Find(Frame->Find(u"Cell") ? u"Cell" : u"E"); }
    QWidget* Widget() const {
        const auto* w = As<TWindowElem>(Frame->Find(u"E"));
        return w ? w->Widget() : nullptr;
    }
    QLineEdit* Line() const {  // that the element is, or has on it
        if (auto* line = qobject_cast<QLineEdit*>(Widget())) return line;
        return Widget() ? Widget()->findChild<QLineEdit*>({}, Qt::FindDirectChildrenOnly) : nullptr;
    }
    QImage Shot() {  // a lock is no value that is shown
        Control()->SetEnabled(true);
        Control()->SetVisible(true);
        return Window.grab().toImage();
    }

    static void Key(QWidget& to, int key, const QString& text = {}, Qt::KeyboardModifiers keys = {}) {
        for (const QEvent::Type type : {QEvent::KeyPress, QEvent::KeyRelease}) {
            QKeyEvent e(type, key, keys, text);
            QApplication::sendEvent(&to, &e);
        }
    }
    // Any keys but Tab, to the given widget or to whoever has the keyboard.
    void Drum(QWidget* to = nullptr) {
        static const std::pair<int, const char16_t*> keys[] = {
            {Qt::Key_0, u"0"},      {Qt::Key_1, u"1"},     {Qt::Key_Return, u"\r"},
            {Qt::Key_Enter, u"\r"}, {Qt::Key_Space, u" "}, {Qt::Key_Down, u""},
            {Qt::Key_Up, u""},      {Qt::Key_Left, u""},   {Qt::Key_Right, u""},
            {Qt::Key_End, u""},     {Qt::Key_Home, u""},   {Qt::Key_PageDown, u""},
            {Qt::Key_F4, u""},      {Qt::Key_Escape, u""}, {0, u"д"}};
        std::minstd_rand random(1);
        for (int i = 0; i < 150; ++i) {
            const auto& [key, text] = keys[random() % std::size(keys)];
            QWidget* focus = QApplication::focusWidget();
            Key(to ? *to : focus ? *focus : Window, key, QString::fromUtf16(text));
        }
    }

    // What an operator does to give an order with this element, whatever it is: he chooses each line of its menu,
    // clicks it, and picks from it or types into it. Meanwhile is called while the press, the list or the menu stands
    // open.
    void Work(const std::function<void()>& meanwhile = [] {}) {
        TControl* c = Control();
        if (!c) return;
        for (const TMenuRow& row : c->MenuRows()) {
            if (!row.Action || !row.Enabled || row.IsDetail) continue;
            const TConnectionNo began = PresentConnection();
            UsedMenu = true;
            meanwhile();
            Operate(row.Action, began);
            if (began != PresentConnection()) break;
        }
        QWidget& w = Widget() ? *Widget() : *Frame->Widget();
        const auto isInReach = [&w] { return w.isEnabled() && w.isVisible(); };
        if (!isInReach()) return;
        if (auto* list = qobject_cast<QComboBox*>(&w)) {
            list->showPopup();
            meanwhile();
            list->hidePopup();
            if (list->count() > 0 && isInReach()) emit list->activated(0);
        } else if (QLineEdit* line = Line()) {
            line->setFocus();
            Key(*line, Qt::Key_4, u"4"_s);
            meanwhile();
            Key(*QApplication::focusWidget(), Qt::Key_2, u"2"_s);
            Key(*QApplication::focusWidget(), Qt::Key_Return, u"\r"_s);
        } else {
            const QPoint at = Widget() ? w.rect().center() : c->Bounds().center();
            Send(w, QEvent::MouseButtonPress, at);
            Send(w, QEvent::MouseButtonRelease, at);
            if (QWidget* popup = QApplication::activePopupWidget()) popup->hide();
        }
    }

    TYieldingPlant Plant;
    QStringList Told;
    std::function<void()> WhileAsking;
    TAskScope Operator{[this](TAskKind, const QString& text, int buttons) {
        if (!(buttons & anYes)) return Told << text, anOk;
        if (WhileAsking) WhileAsking();
        return anYes;
    }};
    QWidget Window;
    QByteArray File;
    bool HasNames = false, UsedMenu = false;
    std::unique_ptr<TFrame> Frame;
};

inline void DesignStoresNoLiveState(const TClassInfo& info, TStorage kind) {
    TScene s(info, kind, true);
    for (const int level : {0, 2, 1}) {
        s.Plant.SetLevel(level);
        RefreshAll(*s.Frame);
        s.Plant.Connect(*s.Frame, true);
        EXPECT_EQ(WriteTextForm(StoreFile(*s.Frame)), s.File) << "level " << level;
    }
    // An edit is made on the engineer's values, also after the link has gone.
    TComponent& e = s.Tried();
    e.Set(u"Tag", 5);
    s.Plant.Connect(*s.Frame, false);
    e.Set(u"Tag", 0);
    EXPECT_EQ(WriteTextForm(StoreFile(*s.Frame)), s.File);
}

inline void DesignTakesNoKeysAndSendsNothing(const TClassInfo& info, TStorage kind) {
    TScene s(info, kind, true);
    for (QWidget* w : s.Window.findChildren<QWidget*>())
        if (w->window() == &s.Window) {
            EXPECT_EQ(w->focusPolicy(), Qt::NoFocus) << w->metaObject()->className();
        }
    if (s.Widget()) s.Drum(s.Widget());
    EXPECT_EQ(WriteTextForm(StoreFile(*s.Frame)), s.File);
    if (!s.Line()) s.Work();
    s.Frame.reset();
    EXPECT_EQ(s.Plant.Writes, QStringList());
}

inline void StrayKeysAreNoOrders(const TClassInfo& info, TStorage kind) {
    TScene s(info, kind);
    s.Drum();
    EXPECT_EQ(s.Plant.Writes, QStringList()) << "on a frame that has just opened";
    if (!s.Widget()) return;

    QWidget other;
    const std::pair<const char*, std::function<void()>> losses[] = {
        {"locked", [&] { s.Control()->SetEnabled(false), s.Control()->SetEnabled(true); }},
        {"hidden", [&] { s.Control()->SetVisible(false), s.Control()->SetVisible(true); }},
        {"left for another window", [&] {
             for (QWidget* w : {&other, &s.Window}) {
                 w->show();
                 w->activateWindow();
                 QApplication::processEvents();
             }
         }}};
    ReadInto(*s.Frame, {.Class = u"TQvDrawBtn"_s, .Name = u"Neighbour"_s});
    for (const auto& [how, lose] : losses) {
        s.Control()->SetEnabled(true);
        s.Control()->SetVisible(true);
        s.Widget()->setFocus();
        lose();
        EXPECT_EQ(QApplication::focusWidget(), s.Frame->Widget()) << how;
    }
}

// An element that orders with the link up sends nothing, and says so, when the link is down, broke meanwhile, or came
// back without its block. The release of a held button is no new order: it ends one.
inline void OrdersGoWhereTheyWereMeantOrAreTold(const TClassInfo& info, TStorage kind) {
    bool byMenu = false;
    {
        TScene s(info, kind);
        s.Work();
        byMenu = s.UsedMenu;
        if (s.Plant.Writes.isEmpty()) return;
        for (const QString& write : std::as_const(s.Plant.Writes)) EXPECT_TRUE(write.startsWith(u"K.A.B.")) << write;
    }
    {
        TScene s(info, kind);
        s.Plant.Connect(*s.Frame, false);
        s.Work();
        EXPECT_EQ(s.Plant.Writes, QStringList()) << "without a link";
        const bool isNotOffered = byMenu && !s.UsedMenu;
        EXPECT_TRUE(isNotOffered || !s.Told.isEmpty()) << "without a link";
    }
    {
        TScene s(info, kind);
        s.Plant.HasBlock = false;
        s.Plant.Blocks.erase(7);
        s.Plant.Connect(*s.Frame, true);
        s.Work();
        EXPECT_EQ(s.Plant.Writes, QStringList()) << "without its block";
    }
    TScene s(info, kind);
    s.Frame->Find(u"E")->Set(u"OkMode", true);  // those that can ask first do
    bool wasBroken = false;
    s.WhileAsking = [&] {
        wasBroken = true;
        s.Plant.Connect(*s.Frame, false);
        s.Plant.Connect(*s.Frame, true);
    };
    s.Work(s.WhileAsking);
    if (wasBroken) {
        EXPECT_EQ(s.Plant.Writes, QStringList()) << "the link broke and came back";
    }
}

// A right that goes while a question, a list or a menu stands open, or while somebody types, takes the order with it.
// What the plant locks counts before the frame has seen it. (That a held button lets go all the same is tried in
// fields_test.)
inline void AnOrderNeedsTheRightWhenItGoes(const TClassInfo& info, TStorage kind) {
    const std::pair<const char*, std::function<void(TScene&)>> losses[] = {
        {"hidden", [](TScene& s) { s.Control()->SetVisible(false); }},
        {"locked", [](TScene& s) { s.Control()->SetEnabled(false); }},
        {"its frame was closed", [](TScene& s) { s.Frame->IsClosed = true; }},
        {"locked by the plant", [kind](TScene& s) { s.Plant.SetLevel(kind == fdtBool ? 0 : 2); }}};
    for (const auto& [how, lose] : losses) {
        TScene s(info, kind);
        s.Frame->Find(u"E")->Set(u"OkMode", true);  // those that can ask first do
        s.Frame->Find(u"E")->Set(u"UserMessage", u"?"_s);
        bool isLost = false;
        s.WhileAsking = [&] {
            s.Plant.Writes.clear();
            lose(s);
            isLost = true;
        };
        s.Work(s.WhileAsking);
        RefreshAll(*s.Frame);
        const bool isFree = s.Control() && s.Control()->Enabled && s.Control()->Visible && !s.Frame->IsClosed;
        if (isLost && !isFree) {
            EXPECT_EQ(s.Plant.Writes, QStringList()) << how;
        }
    }
}

// What is seen without values, also while the server tells none, hangs on nothing that the plant has told before; after
// a lost link everything stays.
inline void AValueIsThePlantsOrThereIsNone(const TClassInfo& info, TStorage kind) {
    TScene s(info, kind, false, false);
    if (!s.HasNames || !s.Control()) return;
    const QImage none = s.Shot();
    std::vector<QImage> looks;
    for (const int level : {0, 1}) {
        s.Plant.HasBlock = true;
        s.Plant.SetLevel(level);
        s.Plant.Connect(*s.Frame, true);
        looks.push_back(s.Shot());
        s.Plant.Connect(*s.Frame, false);
        const bool goesEmpty = info.Is(TSimpleVOLQCellInfo::Info);
        EXPECT_TRUE(s.Shot() == (goesEmpty ? none : looks.back())) << "the link is lost, level " << level;

        s.Plant.HasTold = false;
        s.Plant.Connect(*s.Frame, true);
        RefreshAll(*s.Frame);
        EXPECT_TRUE(looks[0] == looks.back() || s.Shot() == none) << "the plant tells no values";
        s.Plant.HasTold = true;
        RefreshAll(*s.Frame);
        EXPECT_TRUE(s.Shot() == looks.back()) << "the plant has told them later, level " << level;

        s.Plant.HasBlock = false;
        s.Plant.Log.clear();
        s.Plant.Connect(*s.Frame, true);
        BindAll(*s.Frame);
        EXPECT_TRUE(s.Tried().IsBlank());
        EXPECT_FALSE(s.Plant.Log.isEmpty());
        EXPECT_EQ(s.Plant.Log.removeDuplicates(), 0) << s.Plant.Log.join(u'\n');
    }
    if (looks[0] == looks[1]) return;  // it shows nothing of these fields
    if (kind == fdtFloat && !info.Is(TCustomCellInfo::Info)) {
        s.Plant.HasBlock = true;
        s.Plant.SetLevel(1);
        s.Plant.Connect(*s.Frame, true);
        s.Plant.SetLevel(std::nan(""));
        RefreshAll(*s.Frame);
        EXPECT_TRUE(s.Shot() != looks[0] && s.Shot() != looks[1]) << "a number that is none looks like one";
        s.Plant.HasBlock = false;
        s.Plant.Connect(*s.Frame, true);
    }
    EXPECT_TRUE(s.Shot() == none) << "its block has gone";
    // An arrow that stands in another row, and a set without members, show nothing.
    const bool mayBeEmpty = info.Is(TArrowVOLQCellInfo::Info) || info.Is(TSetVOLQCellInfo::Info);
    EXPECT_TRUE((mayBeEmpty || none != looks[0]) && none != looks[1]) << "without a value it looks as it does with one";
}

inline void TypingSurvivesARefresh(const TClassInfo& info, TStorage kind) {
    TScene s(info, kind);
    QLineEdit* line = s.Line();
    if (!line || !s.HasNames || line->isReadOnly() || !line->isEnabled()) return;
    s.Plant.SetLevel(0);
    RefreshAll(*s.Frame);
    const QString plants = line->text();
    s.Plant.SetLevel(1);
    RefreshAll(*s.Frame);
    line->setFocus();
    s.Key(*line, Qt::Key_4, u"4"_s);
    if (kind == fdtBool && !line->isModified()) return;  // it takes only 0 and 1
    s.Plant.SetLevel(0);
    RefreshAll(*s.Frame);
    s.Key(*line, Qt::Key_2, u"2"_s);
    EXPECT_EQ(line->text(), u"42");
    s.Frame->Widget()->setFocus();
    RefreshAll(*s.Frame);
    EXPECT_EQ(line->text(), plants) << "the keyboard has left";
    EXPECT_EQ(s.Plant.Writes, QStringList());
}

// A living frame after a change looks as the same frame does when it is saved and opened again.
inline void APropertyTakesEffectAtOnce(const TClassInfo& info, TStorage kind) {
    if (kind != fdtFloat) return;
    TScene s(info, kind, true);
    if (!s.Control()) return;
    const QRect seen = s.Frame->ClientRect();
    const std::pair<const char16_t*, TValue> changes[] = {{u"Left", 30},
                                                          {u"Width", 140},
                                                          {u"Font.Height", -20},
                                                          {u"Color", TIdent{u"clLime"_s}},
                                                          {u"Caption", u"Ш"_s},
                                                          {u"FbName", u"K.A.X"_s},
                                                          {u"Align", TIdent{u"alBottom"_s}}};
    for (const auto& [name, value] : changes) {
        if (!s.Control()->Set(name, value) && (value.If<TIdent>() || !s.Tried().Set(name, value))) continue;
        const auto again = ReadFrame(WriteTextForm(StoreFile(*s.Frame)), {.IsDesigning = true});
        EXPECT_TRUE(s.Frame->Widget()->grab(seen).toImage() == Picture(*again).copy(seen)) << QString::fromUtf16(name);
    }
    if (s.Control()->Class().Find(u"Align")) {
        EXPECT_EQ(s.Control()->Bounds().bottomRight(), s.Frame->ClientRect().bottomRight());
    }
}

inline void All(const TClassInfo& info, TStorage kind) {
    for (const auto rule : {DesignStoresNoLiveState, DesignTakesNoKeysAndSendsNothing, StrayKeysAreNoOrders,
                            OrdersGoWhereTheyWereMeantOrAreTold, AnOrderNeedsTheRightWhenItGoes,
                            AValueIsThePlantsOrThereIsNone, TypingSurvivesARefresh, APropertyTakesEffectAtOnce})
        rule(info, kind);
}

}  // namespace Rules

// Every registered class that stands on frames, or only the heirs of one, with each kind of field.
inline void ForEachElementClass(void (*rule)(const TClassInfo&, TStorage), const TClassInfo& base = TComponent::Info) {
    for (const TClassRow& row : TClasses(RegisteredClasses())) {
        const TClassInfo& info = *row.Info;
        const bool isElement =
            info.Is(TControl::Info) || info.Is(TInvisibleElem::Info) || info.Is(TCustomCellInfo::Info);
        if (!isElement || !info.Is(base) || !info.CanMake() || !info.Fresh().IsStored()) continue;
        for (const TStorage kind : Rules::Kinds) {
            SCOPED_TRACE(std::string(info.Name) + " on fields of kind " + std::to_string(kind));
            rule(info, kind);
            if (!Rules::PointNames(*info.New(), info)) break;  // it knows no fields
        }
    }
}
