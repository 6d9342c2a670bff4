// The rows of a page, or of a group on it: what a form is written with. A field is named by its member; the forms by
// number are for rows without one (TypeInfo().FieldNamed). Without a caption a row has that of its field.
//
//     auto& t = Page(pgTunings);
//     t.Edit<&TVLV2::TOff>(u"Контрольное время схода с КВ, дес.мс"_s);
//     t.Edit<&TIAPoint::TArj>(u"Интервал, секунды"_s, TCodec::Scaled(100, u"0.00"_s)).FromLevel(smAdmin);
//     t.Group(u"Имитация"_s).Check<&TIAPoint::Sim>();
#pragma once

#include "engine/value_names.h"
#include "forms/core/row.h"

class QBoxLayout;
class QGridLayout;
class QTabWidget;

class TRows : public TPropsRow {
public:
    using TSignalValue = std::function<std::optional<bool>()>;  // nothing: not connected, or not known

    TRows(TPlantAccess& access, TFBDraft& draft, TPropsRow* parent, QWidget* body, bool sideBySide = false);

    // ── Rows that edit the working copy
    template <auto M>
    TEditRow& Edit(const QString& caption = {}, TCodec codec = {}) {
        return Edit(FieldOf<M>(), caption, CodecFor<M>(std::move(codec)));
    }
    template <auto M>
    TEditRow& Check(const QString& caption = {}, int bit = -1) {  // the whole field, or one of its bits
        return Check(FieldOf<M>(), caption, bit);
    }
    // Without a list: the field's own value names. A value that has no text shows as its number.
    template <auto M>
    TEditRow& Choice(const QString& caption = {}, std::vector<TNamedValue> values = {}) {
        return Choice(FieldOf<M>(), caption, std::move(values));
    }
    TEditRow& Edit(int field, const QString& caption = {}, TCodec codec = {});
    TEditRow& Check(int field, const QString& caption = {}, int bit = -1);
    TEditRow& Choice(int field, const QString& caption = {}, std::vector<TNamedValue> values = {});

    // ── Rows that show the live block
    template <auto M>
    TPropsRow& Show(const QString& caption = {}, TCodec codec = TCodec::Named()) {
        return Show(FieldOf<M>(), caption, CodecFor<M>(std::move(codec)));
    }
    template <auto M>
    TPropsRow& Flag(const QString& caption = {}) {
        return Flag(FieldOf<M>(), caption);
    }
    TPropsRow& Show(int field, const QString& caption = {}, TCodec codec = TCodec::Named());
    TPropsRow& Flag(int field, const QString& caption = {});
    TPropsRow& Flag(const QString& caption, TCondition on);
    TPropsRow& Text(const QString& caption, std::function<QString()> text);
    TPropsRow& Lines(std::function<QString()> text);  // of any length; takes the room that is left

    // On or Off, and the trust mode of that reference. Each is hidden where this node does not know it; a row with
    // nothing to show is hidden, and so is one whose reference is 0.
    template <auto M>
    TPropsRow& Signal() {
        auto& input = static_cast<typename TMemberOf<decltype(M)>::Class&>(Draft.FB).*M;
        return Signal(RefOf<M>(), [&input, &fb = Draft.FB, ref = RefOf<M>()] {
            return input && fb.KnowsInput(ref) ? std::optional(bool(*input)) : std::nullopt;
        });
    }
    // Of a member that the block makes of that reference.
    TPropsRow& Signal(int ref, const TBool& member);
    TPropsRow& Signal(int ref, TSignalValue value);  // without a value: the trust mode alone
    TPropsRow& OnOff(int ref, TCondition on);        // the value alone, for a Line

    // ── Anything else
    // Its handler runs without the lock, so that it may ask; what it throws is told.
    TPropsRow& Button(const QString& caption, std::function<void()> click);
    TPropsRow& Add(QWidget* widget, bool grows = false);  // over the whole width
    TPropsRow& Add(const QString& caption, QWidget* widget);

    // ── Arrangement
    TRows& Group(const QString& title = {});  // in a frame; without a title, without one
    TRows& SideBySide();                      // its rows or groups stand from left to right
    TRows& Line(const QString& caption);      // the same behind one caption; its rows have none of their own
    TRows& Tab(const QString& title);         // the first call places the tabs, each call adds one

    // The rows that follow and have their field's caption name the field too: "Упреждение (FF)".
    TRows& NamingFields();

    bool IsEmpty() const { return rows.empty(); }
    template <auto M>
    int FieldOf() const {
        return DeclaredRow(Draft.FB.TypeInfo().template FindField<M>());
    }
    template <auto M>
    int RefOf() const {  // 0 in a type that has dropped it
        return Draft.FB.TypeInfo().template FindRef<M>();
    }

    void Load() override;
    void Store(bool applying) override;
    void Refresh() override;
    void UpdateState() override;

private:
    template <auto M>
    static TCodec CodecFor(TCodec codec) {
        codec.Unsigned = std::is_same_v<typename TMemberOf<decltype(M)>::Value, quint32>;
        return codec;
    }
    template <class Row, class... Args>
    Row& New(Args&&... args);
    QString CaptionOf(int field, const QString& caption) const;
    void Place(TPropsRow& row, const std::optional<QString>& caption);
    TRows& Nested(QWidget* body, bool sideBySide, const std::optional<QString>& caption = {});
    void Grow(int at);

    std::vector<std::unique_ptr<TPropsRow>> rows;
    const bool sideBySide;
    bool captions = true, namingFields = false;
    QBoxLayout* const box;
    QGridLayout* const grid;
    QTabWidget* tabs = nullptr;
    int next = 0;            // the first free row of the grid, or its first free column
    TRows* outer = nullptr;  // the rows that this group stands among ...
    int place = 0;           // ... and where
    int tabsPlace = 0;
};

// A block of the lower level shows only the signals that stand on the upper one, or are sent up.
bool KnowsSignal(const TFB& fb, int ref);
void KeepReadable(QWidget& control);  // when disabled: an operator may edit no tuning, but must read them all
QLabel* NewValueLabel();              // a sunken field for a value that is only shown
