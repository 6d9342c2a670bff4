// Colours, fonts and cursors as frames know them. Frames were drawn for the classic grey screen, so the system colours
// have fixed values here, whatever theme the desktop wears.
#pragma once

#include <QColor>
#include <QCursor>
#include <QFont>
#include <QPalette>

#include "frames/kernel/types.h"

// 0x00BBGGRR, or 0xFF0000nn for system colour nn.
struct TColor : TNamedNumber {
    static constexpr const char* TypeName = "TColor";
    static const std::span<const TNumberName> Names;

    constexpr TColor(qint32 number = 0) : TNamedNumber{number} {}
    QColor Q() const;
    operator QColor() const { return Q(); }
};

constexpr TColor SystemColor(quint8 n) {
    return qint32(0xFF000000u | n);
}
constexpr TColor clScrollBar = SystemColor(0), clActiveCaption = SystemColor(2), clMenu = SystemColor(4),
                 clWindow = SystemColor(5), clWindowText = SystemColor(8), clAppWorkSpace = SystemColor(12),
                 clHighlight = SystemColor(13), clHighlightText = SystemColor(14), clBtnFace = SystemColor(15),
                 clBtnShadow = SystemColor(16), clGrayText = SystemColor(17), clBtnText = SystemColor(18),
                 clBtnHighlight = SystemColor(20), cl3DDkShadow = SystemColor(21), cl3DLight = SystemColor(22),
                 clInfoText = SystemColor(23), clInfoBk = SystemColor(24);
constexpr TColor clBlack = 0x000000, clMaroon = 0x000080, clGreen = 0x008000, clOlive = 0x008080, clNavy = 0x800000,
                 clPurple = 0x800080, clTeal = 0x808000, clGray = 0x808080, clSilver = 0xC0C0C0, clRed = 0x0000FF,
                 clLime = 0x00FF00, clYellow = 0x00FFFF, clBlue = 0xFF0000, clFuchsia = 0xFF00FF, clAqua = 0xFFFF00,
                 clWhite = 0xFFFFFF;

struct TCharset : TNamedNumber {
    static constexpr const char* TypeName = "TFontCharset";
    static const std::span<const TNumberName> Names;
};

struct TCursor : TNamedNumber {
    static constexpr const char* TypeName = "TCursor";
    static const std::span<const TNumberName> Names;

    QCursor Q() const;
};

// Edits, lists and buttons as the classic screen showed them.
class QStyle;
QStyle& ClassicStyle();
const QPalette& ClassicPalette();

FRAME_ENUM(TFontStyle, fsBold, fsItalic, fsUnderline, fsStrikeOut)
FRAME_ENUM(TFontPitch, fpDefault, fpVariable, fpFixed)

struct TFont : TObj {
    TCharset Charset{1};
    TColor Color = clWindowText;
    qint32 Height = -11;  // −11: letters of 11 pixels; 11: lines of 11 pixels
    QString Name = u"MS Sans Serif"_s;
    TFontPitch Pitch = fpDefault;
    TSetOf<TFontStyle> Style;

    QFont Q() const;  // made once for all equal fonts

    static const TClassInfo Info;
};
