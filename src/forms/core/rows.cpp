#include "forms/core/rows.h"

#include <QAbstractItemView>
#include <QCheckBox>
#include <QGridLayout>
#include <QGroupBox>
#include <QLineEdit>
#include <QPlainTextEdit>
#include <QPushButton>
#include <QTabWidget>

#include "forms/core/button.h"
#include "forms/core/choice_box.h"
#include "forms/fields/trust_modes.h"
#include "widgets/look.h"

namespace {

constexpr int valueChars = 13, captionChars = 62;

int CharsWide(const QWidget& widget, int chars) {
    return widget.fontMetrics().horizontalAdvance(u'0') * chars;
}

class TValueLine final : public QLineEdit {
public:
    QSize sizeHint() const override { return {CharsWide(*this, valueChars), QLineEdit::sizeHint().height()}; }
    QSize minimumSizeHint() const override { return sizeHint(); }
};

class TLineRow final : public TEditRow {
public:
    TLineRow(TPlantAccess& access, TFBDraft& draft, TPropsRow* parent, int field, TCodec codec)
        : TEditRow(access, draft, parent, field), codec(std::move(codec)) {
        Control = line;
        FilterKeys(*line, this->codec.Keys(draft.FB.FieldStorageKind(field)));
        QObject::connect(line, &QLineEdit::textEdited, line, [this] { Edited(false); });
        QObject::connect(line, &QLineEdit::returnPressed, line, [this] { WriteNow(); });
    }

private:
    void ShowValue(const TFieldValue& value) override { Show(codec.ToText(Draft.FB, Field, value)); }
    void ShowUnknown() override { Show(UnknownValue); }
    void Show(const QString& text) {
        shown = text;
        if (text == line->text()) return;
        // Somebody may be about to type over the old value.
        const bool selected = line->hasSelectedText();
        const int cursor = line->hasFocus() ? line->cursorPosition() : 0;
        line->setText(text);
        selected ? line->selectAll() : line->setCursorPosition(cursor);
    }
    TFieldValue ReadValue() const override {
        if (line->text() == shown && (shown.isEmpty() || !ConvertAnew())) return Loaded();
        return codec.FromText(line->text(), Draft.FB.FieldStorageKind(Field));
    }

    QLineEdit* const line = new TValueLine;
    const TCodec codec;
    QString shown;
};

class TCheckRow final : public TEditRow {
public:
    TCheckRow(TPlantAccess& access, TFBDraft& draft, TPropsRow* parent, int field, const QString& caption, int bit)
        : TEditRow(access, draft, parent, field), box(new QCheckBox(caption)), mask(bit < 0 ? 0 : 1u << bit) {
        Control = box;
        QObject::connect(box, &QCheckBox::clicked, box, [this] { Edited(true); });
    }

private:
    bool IsOn(const TFieldValue& value) const { return mask ? value.Raw & mask : value.Raw; }
    void ShowValue(const TFieldValue& value) override {
        box->setTristate(false);
        box->setChecked(IsOn(value));
    }
    void ShowUnknown() override { box->setCheckState(Qt::PartiallyChecked); }
    // Other rows may edit the other bits of the field.
    TFieldValue ReadValue() const override {
        TFieldValue value = mask ? Draft.Value(Field) : Loaded();
        if (box->isChecked() != IsOn(value)) value.Raw = mask ? value.Raw ^ mask : box->isChecked();
        return value;
    }

    QCheckBox* const box;
    const quint32 mask;
};

class TChoiceRow final : public TEditRow {
public:
    TChoiceRow(TPlantAccess& access, TFBDraft& draft, TPropsRow* parent, int field,
               const std::vector<TNamedValue>& values)
        : TEditRow(access, draft, parent, field) {
        Control = box;
        box->setSizeAdjustPolicy(QComboBox::AdjustToContents);
        for (const auto& [name, value] : values) box->addItem(name.isEmpty() ? QString::number(value) : name, value);
        QObject::connect(box, &QComboBox::activated, box, [this] { Edited(true); });
    }

private:
    void ShowUnknown() override {
        if (box->findText(UnknownValue) < 0) box->addItem(UnknownValue);
        box->setCurrentIndex(box->findText(UnknownValue));
    }
    void ShowValue(const TFieldValue& value) override {
        if (const int unknown = box->findText(UnknownValue); unknown >= 0) box->removeItem(unknown);
        if (box->findData(value.Raw) < 0) box->addItem(QString::number(value.Whole()), value.Raw);
        box->setCurrentIndex(box->findData(value.Raw));
    }
    TFieldValue ReadValue() const override { return {Loaded().Kind, box->currentData().toUInt()}; }
    bool IsBeingEdited() const override { return box->view()->isVisible(); }

    TChoiceBox* const box = new TChoiceBox;
};

class TButtonRow final : public TPropsRow {
    using TPropsRow::TPropsRow;
    bool Permitted() const override { return LevelAllows(); }
};

class TLinesView final : public QPlainTextEdit {
public:
    QSize sizeHint() const override { return {CharsWide(*this, 30), fontMetrics().lineSpacing() * 4}; }
    QSize minimumSizeHint() const override { return sizeHint(); }
};

QLabel* NewCaption(const QString& text) {
    auto* label = new QLabel(text);
    label->setTextFormat(Qt::PlainText);
    if (const int most = CharsWide(*label, captionChars); label->sizeHint().width() > most) {
        label->setWordWrap(true);
        label->setMinimumWidth(most);
    }
    return label;
}

void KeepRoomWhenHidden(QWidget& part) {
    QSizePolicy policy = part.sizePolicy();
    policy.setRetainSizeWhenHidden(true);
    part.setSizePolicy(policy);
}

QLabel* NewSignalLabel() {
    QLabel* state = NewValueLabel();
    state->setFixedWidth(CharsWide(*state, 5));
    state->setAlignment(Qt::AlignCenter);
    QFont bold = state->font();
    bold.setBold(true);
    state->setFont(bold);
    KeepRoomWhenHidden(*state);
    return state;
}

void ShowSignal(QLabel& label, bool on) {
    const QString text = on ? u"On"_s : u"Off"_s;
    if (label.text() == text) return;
    label.setText(text);
    QPalette colors;
    if (on) colors.setColor(QPalette::Text, Qt::red);
    label.setPalette(colors);
}

}  // namespace

void KeepReadable(QWidget& control) {
    QPalette colors = control.palette();
    const QColor grey =
        Mix(colors.color(QPalette::Active, QPalette::Window), colors.color(QPalette::Active, QPalette::Text), 0.6);
    for (const auto role : {QPalette::Text, QPalette::ButtonText, QPalette::WindowText})
        colors.setColor(QPalette::Disabled, role, grey);
    control.setPalette(colors);
}

bool KnowsSignal(const TFB& fb, int ref) {
    if (!fb.RunsElsewhere()) return true;
    const TFB* source = fb.Device()->FBByAddr(fb.RefAt(ref));
    return fb.RefTrustMode(ref) == tmReal && source && !source->HasFlag(fbLowerOnly);
}

QLabel* NewValueLabel() {
    auto* label = new QLabel;
    label->setTextFormat(Qt::PlainText);
    label->setFrameStyle(QFrame::StyledPanel | QFrame::Sunken);
    label->setForegroundRole(QPalette::Text);
    label->setMargin(1);
    label->setIndent(3);
    label->setMinimumWidth(CharsWide(*label, valueChars));
    return label;
}

TRows::TRows(TPlantAccess& access, TFBDraft& draft, TPropsRow* parent, QWidget* body, bool sideBySide)
    : TPropsRow(access, draft, parent), sideBySide(sideBySide), box(new QVBoxLayout(body)), grid(new QGridLayout) {
    Control = body;
    box->setSpacing(0);
    box->addLayout(grid);
    box->addStretch(1);
    grid->setHorizontalSpacing(10);
    grid->setVerticalSpacing(4);
    if (!sideBySide) grid->setColumnStretch(0, 1);
}

template <class Row, class... Args>
Row& TRows::New(Args&&... args) {
    rows.push_back(std::make_unique<Row>(Access, Draft, this, std::forward<Args>(args)...));
    return static_cast<Row&>(*rows.back());
}

QString TRows::CaptionOf(int field, const QString& caption) const {
    if (!caption.isEmpty()) return caption;
    const QString own = Draft.FB.FieldHint(field);
    return namingFields ? own.simplified() + u" ("_s + Draft.FB.FieldName(field) + u')' : own;
}

TRows& TRows::NamingFields() {
    namingFields = true;
    return *this;
}

void TRows::Place(TPropsRow& row, const std::optional<QString>& caption) {
    if (caption && captions) row.Label = NewCaption(*caption);
    if (dynamic_cast<TEditRow*>(&row)) KeepReadable(*row.Control);
    if (sideBySide) {
        if (row.Label) grid->addWidget(row.Label, 0, next++);
        if (!qobject_cast<QPushButton*>(row.Control)) grid->setColumnStretch(next, 1);
        grid->addWidget(row.Control, 0, next++);
    } else if (row.Label) {
        grid->addWidget(row.Label, next, 0);
        grid->addWidget(row.Control, next++, 1);
    } else {
        grid->addWidget(row.Control, next++, 0, 1, 2);
    }
}

// The room that is left goes to this row, and so to every group around it.
void TRows::Grow(int at) {
    grid->setRowStretch(sideBySide ? 0 : at, 1);
    box->setStretch(0, 1);
    box->setStretch(1, 0);
    if (outer) outer->Grow(place);
}

// ── Rows ────────────────────────────────────────────────────────────────────────────────────────────────────────────

TEditRow& TRows::Edit(int field, const QString& caption, TCodec codec) {
    TEditRow& row = New<TLineRow>(field, std::move(codec));
    Place(row, CaptionOf(field, caption));
    row.Control->setObjectName(Draft.FB.FieldName(field));
    return row;
}

TEditRow& TRows::Check(int field, const QString& caption, int bit) {
    TEditRow& row = New<TCheckRow>(field, CaptionOf(field, caption), bit);
    Place(row, std::nullopt);
    row.Control->setObjectName(Draft.FB.FieldName(field));
    return row;
}

TEditRow& TRows::Choice(int field, const QString& caption, std::vector<TNamedValue> values) {
    TEditRow& row = New<TChoiceRow>(field, values.empty() ? FillFieldValueNames(Draft.FB, field) : values);
    Place(row, CaptionOf(field, caption));
    row.Control->setObjectName(Draft.FB.FieldName(field));
    return row;
}

TPropsRow& TRows::Show(int field, const QString& caption, TCodec codec) {
    TPropsRow& row = Text(CaptionOf(field, caption), [&fb = Draft.FB, field, codec = std::move(codec)] {
                         return codec.ToText(fb, field, fb.FieldValue(field));
                     }).KnownIf([&fb = Draft.FB, field] { return fb.KnowsField(field); });
    row.Control->setObjectName(Draft.FB.FieldName(field));
    return row;
}

TPropsRow& TRows::Flag(int field, const QString& caption) {
    return Flag(CaptionOf(field, caption), [&fb = Draft.FB, field] { return fb.FieldValue(field).Raw != 0; })
        .KnownIf([&fb = Draft.FB, field] { return fb.KnowsField(field); });
}

// Not a disabled box: a standing alarm must not be greyed out.
TPropsRow& TRows::Flag(const QString& caption, TCondition on) {
    auto* mark = new QCheckBox(caption);
    mark->setAttribute(Qt::WA_TransparentForMouseEvents);
    mark->setFocusPolicy(Qt::NoFocus);
    TPropsRow& row = Add(mark);
    return row.OnRefresh([&row, mark, caption, on = std::move(on)] {
        const bool known = row.IsKnown();
        mark->setText(known ? caption : caption + u": "_s + UnknownValue);
        mark->setCheckState(!known ? Qt::PartiallyChecked : on() ? Qt::Checked : Qt::Unchecked);
    });
}

TPropsRow& TRows::Text(const QString& caption, std::function<QString()> text) {
    QLabel* label = NewValueLabel();
    TPropsRow& row = Add(caption, label);
    return row.OnRefresh([&row, label, text = std::move(text)] {
        label->setText(row.IsKnown() ? text() : UnknownValue);
        // It only ever widens, so that a changing value does not shake the page.
        label->setMinimumWidth(std::max(label->minimumWidth(), label->sizeHint().width()));
    });
}

TPropsRow& TRows::Lines(std::function<QString()> text) {
    auto* view = new TLinesView;
    view->setReadOnly(true);
    view->setTabChangesFocus(true);
    TPropsRow& row = Add(view, true);
    return row.OnRefresh([&row, view, text = std::move(text), shown = QString()]() mutable {
        if (const QString now = row.IsKnown() ? text() : UnknownValue; now != shown) view->setPlainText(shown = now);
    });
}

TPropsRow& TRows::Signal(int ref, const TBool& member) {
    return Signal(ref, [&fb = Draft.FB, &member] {
        return fb.KnowsMember(&member) ? std::optional(bool(member)) : std::nullopt;
    });
}

TPropsRow& TRows::Signal(int ref, TSignalValue value) {
    auto* both = new QWidget;
    auto* line = new QHBoxLayout(both);
    auto* trust = new TTrustRefFrame(Access, Draft.FB, ref);
    QLabel* state = NewSignalLabel();
    KeepRoomWhenHidden(*trust);
    line->addWidget(state);
    line->addWidget(trust);
    line->setContentsMargins({});
    TPropsRow& row = Add(QString(), both);
    return row.VisibleIf([state, trust] { return !state->isHidden() || !trust->isHidden(); })
        .OnRefresh([=, &fb = Draft.FB, label = row.Label] {
            const TRefInfo* info = fb.RefInfo(ref);
            if (info) label->setText(info->Caption);
            const std::optional<bool> on = value && info ? value() : std::nullopt;
            state->setVisible(on && KnowsSignal(fb, ref));
            ShowSignal(*state, on.value_or(false));
            trust->Refresh();
        });
}

TPropsRow& TRows::OnOff(int ref, TCondition on) {
    QLabel* state = NewSignalLabel();
    TPropsRow& row = Add(state);
    return row.VisibleIf([&row, &fb = Draft.FB, ref] { return row.IsKnown() && KnowsSignal(fb, ref); })
        .OnRefresh([state, on = std::move(on)] { ShowSignal(*state, on()); });
}

TPropsRow& TRows::Button(const QString& caption, std::function<void()> click) {
    QPushButton* button = NewFormButton(caption, [this, click = std::move(click)] {
        Access.CheckNotLost();
        click();
        const auto locked = Access.Lock();
        UpdatePage();
    });
    TPropsRow& row = New<TButtonRow>();
    row.Control = button;
    Place(row, std::nullopt);
    if (!sideBySide) grid->setAlignment(button, Qt::AlignRight);
    return row;
}

TPropsRow& TRows::Add(QWidget* widget, bool grows) {
    TPropsRow& row = New<TPropsRow>();
    row.Control = widget;
    if (grows) Grow(next);
    Place(row, std::nullopt);
    return row;
}

TPropsRow& TRows::Add(const QString& caption, QWidget* widget) {
    TPropsRow& row = New<TPropsRow>();
    row.Control = widget;
    Place(row, caption);
    return row;
}

// ── Arrangement ─────────────────────────────────────────────────────────────────────────────────────────────────────

TRows& TRows::Nested(QWidget* body, bool horizontal, const std::optional<QString>& caption) {
    TRows& nested = New<TRows>(body, horizontal);
    nested.outer = this;
    nested.place = next;
    if (!qobject_cast<QGroupBox*>(body)) nested.box->setContentsMargins({});
    Place(nested, caption);
    return nested;
}

TRows& TRows::Group(const QString& title) {
    return Nested(title.isEmpty() ? new QWidget : new QGroupBox(title), false);
}

TRows& TRows::SideBySide() {
    return Nested(new QWidget, true);
}

TRows& TRows::Line(const QString& caption) {
    TRows& line = Nested(new QWidget, true, caption);
    line.captions = false;
    return line;
}

TRows& TRows::Tab(const QString& title) {
    if (!tabs) {
        tabsPlace = next;
        Add(tabs = new QTabWidget, true);
    }
    TRows& tab = New<TRows>(new QWidget);
    tab.outer = this;
    tab.place = tabsPlace;
    tabs->addTab(tab.Control, title);
    return tab;
}

void TRows::Load() {
    for (const auto& row : rows) row->Load();
    TPropsRow::Load();
}

void TRows::Store(bool applying) {
    for (const auto& row : rows) row->Store(applying);
    TPropsRow::Store(applying);
}

void TRows::Refresh() {
    TPropsRow::Refresh();
    for (const auto& row : rows) row->Refresh();
}

void TRows::UpdateState() {
    for (const auto& row : rows) row->UpdateState();
    TPropsRow::UpdateState();
}
