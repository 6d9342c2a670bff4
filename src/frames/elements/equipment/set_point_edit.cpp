#include "frames/elements/equipment/set_point_edit.h"

#include <algorithm>

#include <QHBoxLayout>
#include <QLineEdit>
#include <QTimer>

#include "base/errors.h"
#include "base/format.h"
#include "frames/elements/library/typed_number.h"
#include "frames/kernel/keyboard.h"

namespace {

// Lies over the line, so that the suffix is never a part of the text that is selected, typed over or sent.
class TSuffixSheet : public QWidget {
public:
    TSuffixSheet(QLineEdit& line, const QString& suffix) : line(line), suffix(suffix) {
        setAttribute(Qt::WA_TransparentForMouseEvents);
        auto* layout = new QHBoxLayout(&line);
        layout->setContentsMargins({});
        layout->addWidget(this);
    }

protected:
    void paintEvent(QPaintEvent*) override {
        if (line.hasFocus() || line.text().isEmpty()) return;
        constexpr int margin = 2;  // of a line without a frame
        const int end = margin + line.fontMetrics().horizontalAdvance(line.text());
        QPainter p(this);
        p.setPen(line.palette().color(QPalette::Text));
        p.drawText(rect().adjusted(end, 0, 0, 0), Qt::AlignVCenter, suffix);
    }

private:
    const QLineEdit& line;
    const QString suffix;
};

QString BoundsQuestion(double low, double high) {
    constexpr int digitsOfSingle = 7;
    return Format(u"Нижняя граница = %s !\nВерхняя граница = %s !\nПодтверждаете ввод?",
                  FormatGeneral(low, digitsOfSingle, ScreenLocale), FormatGeneral(high, digitsOfSingle, ScreenLocale));
}

}  // namespace

// The operator has asked for the line, so it gets the keyboard as by a click.
void TPercentEdit::OpenBelow() {
    const TWindowElem* parent = Element->WindowParent();
    if (!parent || !parent->Widget()) return;
    if (!Widget()) Open(parent->Widget());
    Widget()->raise();
    Widget()->setFocus();
}

// On the element where the panel or the frame ends below it: the operator must see what he types.
void TPercentEdit::PlaceBelow() {
    constexpr int leastWidth = 60, height = 20;
    QRect place(Element->Left, Element->Top + Element->Height, std::max(Element->Width, leastWidth), height);
    if (const TWindowElem* parent = Element->WindowParent(); parent && parent->Widget()) {
        const QRect room = parent->Widget()->rect();
        place.moveTo(std::min(place.left(), room.width() - place.width()),
                     std::min(place.top(), room.height() - height));
    }
    SetBounds(place);
    Visible &= Element->Visible;
}

// What was being typed is dropped with the old connection. The operator is told by an event of its own: a box would
// hold up the binding of the frame.
void TPercentEdit::ForgetValues() {
    if (begun && IsBeingTyped()) QTimer::singleShot(0, Widget(), [order = *begun] { order.Check(); });
    begun.reset();
    TFieldEdit::ForgetValues();
}

std::vector<TLink> TPercentEdit::Links() {
    return {{FbName.Field(Field), [this](const TFieldValue& v) { Take(v); }},
            TLink::Read(FbName.Field(u"XBMin")),
            TLink::Read(FbName.Field(u"XBMax"))};
}

QChar TPercentEdit::KeyPress(QChar c) {
    return TakesAnyKey || QStringView(u"\b0123456789,-.Ee").contains(c) ? AsDecimalSign(c) : QChar();
}

void TPercentEdit::TextEdited() {
    if (!isTyped) begun.emplace(Orderer());
    TFieldEdit::TextEdited();
}

bool TPercentEdit::Judge(TPlantOrder& order) {
    const QString typed = Text;
    const std::optional<double> number = IsUntouched()               ? told.Number()
                                         : typed.trimmed().isEmpty() ? 0.0
                                                                     : ParseFloat(typed.trimmed(), ScreenLocale);
    if (!number || !FitsSingle(*number)) {
        ShowPlant();
        Ask(akError, Format(u"\" %s \" не является дробным числом", typed));
        return false;
    }
    const double low = ReadField(FbName.Field(u"XBMin")).Number(), high = ReadField(FbName.Field(u"XBMax")).Number();
    const float stored = float(*number);  // as the block will hold it: a limit of 0.1 is no exact number either
    const TSetPoint entry{*number, stored<low, stored> high};
    Fill(order, entry);
    const TComponentPtr alive(this);
    const bool isWanted = !(entry.IsBelow || entry.IsAbove) || order.Confirm(akWarning, BoundsQuestion(low, high));
    if (!alive) return isWanted;
    isAccepted = isWanted;
    if (!isWanted) ShowPlant();
    return isWanted;
}

// However the entry ends, the keyboard leaves: a second Enter sends nothing.
void TPercentEdit::EnterPressed() {
    const TComponentPtr alive(this);
    begun.reset();
    isEntering = true, isAccepted = false;
    try {
        TFieldEdit::EnterPressed();
    } catch (const EError&) {
        isAccepted = false;
        ShowPlant();
        Ask(akError, u"Ошибка отсылки команды"_s);
    }
    if (!alive) return;
    if (Widget()) ReleaseKeyboard(*Widget());
    isEntering = false;
    if (isAccepted && HidesWhenDone) SetVisible(false);
}

void TPercentEdit::TypingLeft() {
    TFieldEdit::TypingLeft();
    if (HidesWhenDone && !isEntering) SetVisible(false);
}

QWidget* TPercentEdit::MakeWidget(QWidget* parent) {
    auto* line = static_cast<QLineEdit*>(TFieldEdit::MakeWidget(parent));
    if (!Suffix.isEmpty()) new TSuffixSheet(*line, Suffix);
    return line;
}

const TClassInfo TPercentEdit::Info = Published<TPercentEdit>("TPercentEdit", TFieldEdit::Info, {});
