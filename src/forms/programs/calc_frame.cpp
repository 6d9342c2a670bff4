#include "forms/programs/calc_frame.h"

#include <QApplication>
#include <QCheckBox>
#include <QComboBox>
#include <QDialog>
#include <QFontDatabase>
#include <QGridLayout>
#include <QGroupBox>
#include <QLabel>
#include <QLineEdit>
#include <QPushButton>

#include "base/ask.h"
#include "base/format.h"
#include "base/scoped.h"
#include "blocks/calc/calc_template.h"
#include "engine/name_scope.h"
#include "forms/core/button.h"
#include "forms/core/rows.h"
#include "forms/fields/ref_picker.h"
#include "forms/programs/st_help.h"
#include "st/language.h"
#include "widgets/memo.h"

namespace {

constexpr int longestProgram = 16384, longestErrorText = 200;

class TProgramMemo final : public TMemo {
public:
    QSize sizeHint() const override {
        return {fontMetrics().horizontalAdvance(u'0') * 90, fontMetrics().lineSpacing() * 14};
    }
};

}  // namespace

TCalcFrame::TCalcFrame(TPlantAccess& access, TFB& fb, bool stMode)
    : Memo(new TProgramMemo),
      access(access),
      fb(fb),
      stMode(stMode),
      flagsGroup(new QGroupBox(u"Флаги"_s)),
      area(new QComboBox) {
    auto* all = new QVBoxLayout(this);
    all->setContentsMargins({});
    all->addWidget(Memo, 1);
    all->addWidget(flagsGroup);
    setFocusProxy(Memo);
    Memo->setFont(QFontDatabase::systemFont(QFontDatabase::FixedFont));
    Memo->setLineWrapMode(QPlainTextEdit::NoWrap);
    Memo->setTabChangesFocus(true);  // Shift+Tab, and Tab where nothing can be picked
    Memo->installEventFilter(this);
    Memo->viewport()->installEventFilter(this);
    connect(Memo, &QPlainTextEdit::textChanged, this, &TCalcFrame::CheckLength);
    // The place of a mistake must show while its box has the keyboard.
    QPalette colors = Memo->palette();
    for (const auto role : {QPalette::Highlight, QPalette::HighlightedText})
        colors.setColor(QPalette::Inactive, role, colors.color(QPalette::Active, role));
    Memo->setPalette(colors);
    BuildFlags();
}

// ── Flags ───────────────────────────────────────────────────────────────────────────────────────────────────────────

void TCalcFrame::BuildFlags() {
    auto* grid = new QGridLayout(flagsGroup);
    const std::pair<TCalcFlag, QString> flags[] = {{cfRelativeRefs, u"Относительные ссылки"_s},
                                                   {cfOnline, u"Разрешить Online-компиляцию"_s},
                                                   {cfNoExec, u"Не выполнять при Serve"_s}};
    for (int column = 0; const auto& [flag, caption] : flags)
        grid->addWidget(flagBoxes[flag] = new QCheckBox(caption), 0, column++);
    area->addItems({u"Разрешены ссылки на любые ФБ"_s, u"Разрешены ссылки только на себя, свой агрегат и контроллер"_s,
                    u"Разрешены cсылки только на себя и свой контроллер"_s});
    grid->addWidget(area, 1, 0, 1, 2);
    KeepReadable(*flagsGroup);
    grid->setColumnStretch(3, 1);
    if (!stMode) return;
    grid->addWidget(NewFormButton(u"Справка по &ST-процедурам"_s, [this] { ShowSTHelp(this, access.Project()); }), 1,
                    2);
}

void TCalcFrame::HideFlags() {
    flagsGroup->hide();
}

void TCalcFrame::TakeOneExpression() {
    takesEnter = false;
    Memo->setLineWrapMode(QPlainTextEdit::WidgetWidth);
}

void TCalcFrame::FixFlag(TCalcFlag flag, bool on) {
    fixedFlags[flag] = on;
}

TCalcFrame::TCalcSettings TCalcFrame::Settings() const {
    TCalcSettings now{blockFlags, area->currentIndex() < 0 ? loadedSettings.AreaMode : quint8(area->currentIndex())};
    for (const auto& [flag, box] : flagBoxes)
        now.Flags = quint8(box->isChecked() ? now.Flags | flag : now.Flags & ~flag);
    return now;
}

// ── The calculator ──────────────────────────────────────────────────────────────────────────────────────────────────

void TCalcFrame::Load(const TCalc& calc) {
    const TScoped quiet(loading, true);
    if (Text() != calc.Text) Memo->setPlainText(calc.Text);  // an apply leaves the cursor where it is
    loadedText = Memo->toPlainText();
    blockFlags = calc.Flags;
    for (const auto& [flag, box] : flagBoxes)
        box->setChecked(fixedFlags.contains(flag) ? fixedFlags[flag] : calc.Flags & flag);
    area->setCurrentIndex(loadedSettings.AreaMode = calc.AreaMode);
    loadedSettings = Settings();
}

QString TCalcFrame::Text() const {
    return Memo->toPlainText().replace(u'\n', u"\r\n"_s);
}

void TCalcFrame::Store(TCalc& calc) const {
    calc.Text = Text();
    calc.Flags = Settings().Flags;
    calc.AreaMode = Settings().AreaMode;
}

// Leave to compile online that is taken away in this very edit still counts for it.
bool TCalcFrame::IsReadOnly() const {
    const TProject& project = access.Project();
    if (!access.RunsPlant() || access.Level() == smOper) return true;
    if (project.OnlineMode && !(loadedSettings.Flags & cfOnline)) return true;
    return blockFlags & cfBorrowedCode || dynamic_cast<const TDataExample*>(&fb) ||
           (fb.Is(kyDeclarator) && !project.IsQXLFile());
}

void TCalcFrame::UpdateState() {
    const bool readOnly = IsReadOnly();
    if (readOnly != Memo->isReadOnly()) {
        Memo->setReadOnly(readOnly);
        if (readOnly) Memo->setTextInteractionFlags(Qt::TextSelectableByMouse | Qt::TextSelectableByKeyboard);
        QPalette colors = Memo->palette();
        colors.setColor(QPalette::Base, palette().color(readOnly ? QPalette::Window : QPalette::Base));
        Memo->setPalette(colors);
    }
    const bool designs = access.Level() == smEditor && !readOnly;
    for (const auto& [flag, box] : flagBoxes) box->setEnabled(designs && !fixedFlags.contains(flag));
    area->setEnabled(designs && !areaFixed);
}

// The compiler counts a line end as two characters, the memo as one. An expression is compiled in its compressed form,
// so its positions say nothing here.
void TCalcFrame::ShowError(const TCompileResult& result) {
    const QString text = Text();
    const auto inMemo = [&](int position) {
        const QStringView before = QStringView(text).left(position);
        return int(before.size() - before.count(u'\r'));
    };
    if (stMode && result.ErrStart > 0)
        Select(inMemo(result.ErrStart - 1), inMemo(std::max(result.ErrEnd, result.ErrStart - 1)));
    RevealControl(*Memo);
    Ask(akError, result.Errors.left(longestErrorText));
}

// ── Editing ─────────────────────────────────────────────────────────────────────────────────────────────────────────

void TCalcFrame::Select(int from, int to) {
    QTextCursor cursor = Memo->textCursor();
    cursor.setPosition(from);
    cursor.setPosition(to, QTextCursor::KeepAnchor);
    Memo->setTextCursor(cursor);
}

void TCalcFrame::SelectNameAt(int position) {
    const QString text = Memo->toPlainText();
    int from = position, to = position;
    while (from > 0 && IsSTNameChar(text[from - 1])) --from;
    while (to < text.size() && IsSTNameChar(text[to])) ++to;
    Select(from, to);
}

void TCalcFrame::ReplaceText(const QString& text) {  // so that Ctrl+Z brings the old one back
    Memo->selectAll();
    Memo->insertPlainText(text);
}

void TCalcFrame::Compress() {
    if (!Memo->isReadOnly()) ReplaceText(CompressSTText(Text()));
}

void TCalcFrame::CheckLength() {
    if (loading || Text().size() <= longestProgram) return;
    const QString question = Format(u"Текст длиннее %d символов. Выполнить обрезание?", longestProgram);
    if (Ask(akWarning, question, anYes | anNo) != anYes) return;
    QString cut = Text().left(longestProgram);
    if (cut.endsWith(u'\r')) cut.chop(1);
    ReplaceText(cut);
}

void TCalcFrame::PickReference() {
    QString present;
    {
        const auto locked = access.Lock();
        ResolveFieldRefText(fb, Memo->textCursor().selectedText(), &present);
    }
    const TRefInfo wanted{stMode ? rkFBCalc : rkCalc, {}, {}};
    const std::optional<QString> picked = PickReferenceText(this, fb, present, wanted);
    if (picked && !picked->isEmpty() && *picked != present && !Memo->isReadOnly())
        Memo->insertPlainText(ShortestName(*picked));
}

// The name as seen from the block, where that still means the same field.
QString TCalcFrame::ShortestName(const QString& picked) const {
    const auto locked = access.Lock();
    const TFBAddr field = access.Project().TextToFieldRef(fb.Device(), picked);
    if (!field) return picked;
    const QString relative = fb.Device()->RefToRelativeText(field, &fb);
    return ResolveFieldRefText(fb, relative) == field ? relative : picked;
}

bool TCalcFrame::TakeKey(const QKeyEvent& key) {
    if (key.matches(QKeySequence::Find)) {
        OpenFind();
        return true;
    }
    if (key.key() == Qt::Key_Tab && key.modifiers() == Qt::NoModifier && !Memo->isReadOnly()) {
        Guarded([this] { PickReference(); });
        return true;
    }
    return !takesEnter && (key.key() == Qt::Key_Return || key.key() == Qt::Key_Enter);
}

bool TCalcFrame::eventFilter(QObject* watched, QEvent* e) {
    if (watched == Memo && e->type() == QEvent::KeyPress) return TakeKey(*static_cast<QKeyEvent*>(e));
    if (watched == Memo || e->type() != QEvent::MouseButtonDblClick) return false;
    SelectNameAt(Memo->cursorForPosition(static_cast<QMouseEvent*>(e)->position().toPoint()).position());
    if (!Memo->isReadOnly()) Guarded([this] { PickReference(); });
    return true;
}

// ── Finding ─────────────────────────────────────────────────────────────────────────────────────────────────────────

void TCalcFrame::OpenFind() {
    if (!findDialog) {
        findDialog = new QDialog(this);
        findDialog->setWindowTitle(u"Найти"_s);
        auto* line = new QHBoxLayout(findDialog);
        auto* text = new QLineEdit;
        auto* next = new QPushButton(u"Найти далее"_s);
        line->addWidget(new QLabel(u"Что:"_s));
        line->addWidget(text, 1);
        line->addWidget(next);
        connect(next, &QPushButton::clicked, this, [this, text] { FindNext(text->text()); });
    }
    findDialog->findChild<QLineEdit*>()->selectAll();
    findDialog->show();
    findDialog->activateWindow();
}

void TCalcFrame::FindNext(const QString& text) {
    if (Memo->find(text)) return;
    Select(0, 0);
    if (!Memo->find(text)) QApplication::beep();
}

void TCalcFrame::hideEvent(QHideEvent*) {
    if (findDialog) findDialog->hide();
}
