#include "frames/elements/library/label.h"

#include <QFontMetrics>

#include "frames/kernel/text_line.h"

int TLabel::Flags() const {
    static constexpr int across[] = {Qt::AlignLeft, Qt::AlignRight, Qt::AlignHCenter};
    static constexpr int down[] = {Qt::AlignTop, Qt::AlignVCenter, Qt::AlignBottom};
    return across[Alignment] | down[Layout] | Qt::TextExpandTabs | (WordWrap ? Qt::TextWordWrap : 0) |
           (ShowAccelChar ? Qt::TextShowMnemonic : 0);
}

int TLabel::TextWidth() const {
    return QFontMetrics(Font.Q())
        .size(Qt::TextExpandTabs | (ShowAccelChar ? Qt::TextShowMnemonic : 0), Caption)
        .width();
}

QString TLabel::ShownHint() const {
    return ShowsValue() && !IsBlank() && TextWidth() > Width ? Caption : Hint;
}

void TLabel::SetCaption(const QString& text) {
    if (text == Caption) return;
    Caption = text;
    FitText();
    Invalidate();
}

void TLabel::FitText() {
    if (!AutoSize || IsReading() || Align != alNone) return;
    const QFontMetrics metrics(Font.Q());
    const QString text = Caption.isEmpty() ? u" "_s : Caption;
    const QSize size = metrics.boundingRect(QRect(0, 0, WordWrap ? Width : 0, 0), Flags(), text).size();
    const int left = Alignment == taRightJustify ? Left + Width - size.width() : Left;
    SetBounds({QPoint(left, Top), WordWrap ? QSize(Width, size.height()) : size});
}

// Our letters are not quite as wide as those that the frame was drawn with. The designer keeps the size of the file, or
// every frame would be another one after it was opened.
void TLabel::Loaded() {
    if (!IsDesigning()) FitText();
}

// A size that the engineer drags out would be gone when the operator opens the frame.
void TLabel::Resized() {
    if (IsDesigning()) FitText();
}

void TLabel::Paint(QPainter& p) {
    PaintText(p, Caption, Color);
}

void TLabel::PaintText(QPainter& p, const QString& text, TColor paper, int margin) const {
    if (!Transparent) p.fillRect(ClientRect(), paper);
    const QRect r = ClientRect().adjusted(margin, 0, -margin, 0);
    const int flags = Flags() | (ShowsValue() ? KeepsDigits : 0);
    if (!Enabled) {  // engraved
        p.setPen(QColor(clBtnHighlight));
        DrawTextLine(p, Font, ClientRect(), r.translated(1, 1), flags, text);
        p.setPen(QColor(clBtnShadow));
    }
    DrawTextLine(p, Font, ClientRect(), r, flags, text);
}

const TClassInfo TLabel::Info = Published<TLabel>("TLabel", TGraphicElem::Info,
                                                  {
                                                      P<&TLabel::Alignment>("Alignment"),
                                                      P<&TLabel::AutoSize, &TLabel::FitText>("AutoSize"),
                                                      P<&TLabel::Caption, &TLabel::SetCaption>("Caption"),
                                                      P<&TLabel::Layout>("Layout"),
                                                      P<&TLabel::ShowAccelChar, &TLabel::FitText>("ShowAccelChar"),
                                                      P<&TLabel::Transparent>("Transparent"),
                                                      P<&TLabel::WordWrap, &TLabel::FitText>("WordWrap"),
                                                  });
