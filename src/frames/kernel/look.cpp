#include "frames/kernel/look.h"

#include <array>
#include <map>
#include <tuple>

#include <QApplication>
#include <QFontMetrics>
#include <QPointer>
#include <QStyle>
#include <QStyleFactory>

#include "base/color_names.h"

namespace {

constexpr auto colors = [] {
    std::array<TNumberName, std::size(ColorNames)> names{};
    for (size_t i = 0; i < names.size(); ++i) names[i] = {ColorNames[i].Name, qint32(ColorNames[i].Number)};
    return names;
}();

// By number, as 0xRRGGBB.
constexpr std::array<QRgb, 31> classic = {
    0xD4D0C8, 0x3A6EA5, 0x0A246A, 0x808080, 0xD4D0C8, 0xFFFFFF, 0x000000, 0x000000, 0x000000, 0xFFFFFF, 0xD4D0C8,
    0xD4D0C8, 0x808080, 0x0A246A, 0xFFFFFF, 0xD4D0C8, 0x808080, 0x808080, 0x000000, 0xD4D0C8, 0xFFFFFF, 0x404040,
    0xD4D0C8, 0x000000, 0xFFFFE1, 0xB5B5B5, 0x000080, 0xA6CAF0, 0xC0C0C0, 0x0A246A, 0xD4D0C8,
};

constexpr TNumberName charsets[] = {
    {"ANSI_CHARSET", 0},          {"DEFAULT_CHARSET", 1},      {"SYMBOL_CHARSET", 2},    {"MAC_CHARSET", 77},
    {"SHIFTJIS_CHARSET", 128},    {"HANGEUL_CHARSET", 129},    {"JOHAB_CHARSET", 130},   {"GB2312_CHARSET", 134},
    {"CHINESEBIG5_CHARSET", 136}, {"GREEK_CHARSET", 161},      {"TURKISH_CHARSET", 162}, {"VIETNAMESE_CHARSET", 163},
    {"HEBREW_CHARSET", 177},      {"ARABIC_CHARSET", 178},     {"BALTIC_CHARSET", 186},  {"RUSSIAN_CHARSET", 204},
    {"THAI_CHARSET", 222},        {"EASTEUROPE_CHARSET", 238}, {"OEM_CHARSET", 255},
};

constexpr TNumberName cursors[] = {
    {"crDefault", 0},     {"crNone", -1},     {"crArrow", -2},    {"crCross", -3},     {"crIBeam", -4},
    {"crSizeNESW", -6},   {"crSizeNS", -7},   {"crSizeNWSE", -8}, {"crSizeWE", -9},    {"crUpArrow", -10},
    {"crHourGlass", -11}, {"crDrag", -12},    {"crNoDrop", -13},  {"crHSplit", -14},   {"crVSplit", -15},
    {"crMultiDrag", -16}, {"crSQLWait", -17}, {"crNo", -18},      {"crAppStart", -19}, {"crHelp", -20},
    {"crHandPoint", -21}, {"crSizeAll", -22},
};

// Frames name fonts of the old machines; these have the same widths, or the nearest.
QString Family(const QString& name) {
    static const std::pair<QStringView, QStringView> families[] = {
        {u"MS Sans Serif", u"Liberation Sans"},   {u"Microsoft Sans Serif", u"Liberation Sans"},
        {u"System", u"Liberation Sans"},          {u"Arial", u"Liberation Sans"},
        {u"Tahoma", u"DejaVu Sans Condensed"},    {u"Verdana", u"DejaVu Sans"},
        {u"MS Serif", u"Liberation Serif"},       {u"Times New Roman", u"Liberation Serif"},
        {u"Courier", u"Liberation Mono"},         {u"Courier New", u"Liberation Mono"},
        {u"Fixedsys", u"Liberation Mono"},        {u"Terminal", u"Liberation Mono"},
        {u"Lucida Console", u"DejaVu Sans Mono"},
    };
    for (const auto& [old, ours] : families)
        if (SameText(name, old)) return ours.toString();
    return name;
}

QFont MakeFont(const TFont& f) {
    QFont font(Family(f.Name));
    font.setBold(f.Style.Has(fsBold));
    font.setItalic(f.Style.Has(fsItalic));
    font.setUnderline(f.Style.Has(fsUnderline));
    font.setStrikeOut(f.Style.Has(fsStrikeOut));
    font.setFixedPitch(f.Pitch == fpFixed);
    font.setHintingPreference(QFont::PreferFullHinting);
    font.setKerning(false);  // digits that change stay where they are
    const int height = std::clamp(f.Height, -2000, 2000);
    font.setPixelSize(height ? std::abs(height) : 11);
    // A positive height is that of the whole line: take the largest letters that fit.
    while (height > 0 && font.pixelSize() > 1 && QFontMetrics(font).height() > height)
        font.setPixelSize(font.pixelSize() - 1);
    return font;
}

}  // namespace

const std::span<const TNumberName> TColor::Names = colors;
const std::span<const TNumberName> TCharset::Names = charsets;
const std::span<const TNumberName> TCursor::Names = cursors;

QColor TColor::Q() const {
    const quint32 n = quint32(Number), system = n & 0xFF;
    if (((n >> 24) == 0xFF || (n >> 24) == 0x80) && system < classic.size()) return QColor(classic[system]);
    return QColor(int(n & 0xFF), int(n >> 8 & 0xFF), int(n >> 16 & 0xFF));
}

QCursor TCursor::Q() const {
    switch (Number) {
        case -1: return Qt::BlankCursor;
        case -3: return Qt::CrossCursor;
        case -4: return Qt::IBeamCursor;
        case -6: return Qt::SizeBDiagCursor;
        case -7: return Qt::SizeVerCursor;
        case -8: return Qt::SizeFDiagCursor;
        case -9: return Qt::SizeHorCursor;
        case -10: return Qt::UpArrowCursor;
        case -11:
        case -17: return Qt::WaitCursor;
        case -13:
        case -18: return Qt::ForbiddenCursor;
        case -14: return Qt::SplitHCursor;
        case -15: return Qt::SplitVCursor;
        case -19: return Qt::BusyCursor;
        case -20: return Qt::WhatsThisCursor;
        case -21: return Qt::PointingHandCursor;
        case -22: return Qt::SizeAllCursor;
    }
    return Qt::ArrowCursor;
}

QStyle& ClassicStyle() {
    static QPointer<QStyle> style;
    if (!style) {
        style = QStyleFactory::create(u"Windows"_s);
        style->setParent(qApp);
    }
    return *style;
}

const QPalette& ClassicPalette() {
    static const QPalette palette = [] {
        QPalette p(clBtnFace.Q());
        const std::pair<QPalette::ColorRole, TColor> roles[] = {
            {QPalette::Window, clBtnFace},       {QPalette::WindowText, clWindowText},
            {QPalette::Button, clBtnFace},       {QPalette::ButtonText, clBtnText},
            {QPalette::Base, clWindow},          {QPalette::Text, clWindowText},
            {QPalette::Light, clBtnHighlight},   {QPalette::Midlight, cl3DLight},
            {QPalette::Mid, clBtnShadow},        {QPalette::Dark, clBtnShadow},
            {QPalette::Shadow, cl3DDkShadow},    {QPalette::Highlight, clHighlight},
            {QPalette::ToolTipBase, clInfoBk},   {QPalette::HighlightedText, clHighlightText},
            {QPalette::ToolTipText, clInfoText},
        };
        for (const auto& [role, color] : roles) p.setColor(role, color);
        for (const auto role : {QPalette::WindowText, QPalette::ButtonText, QPalette::Text})
            p.setColor(QPalette::Disabled, role, clGrayText);
        return p;
    }();
    return palette;
}

QFont TFont::Q() const {
    static std::map<std::tuple<QString, qint32, quint32, TFontPitch>, QFont> made;
    const auto [font, isNew] = made.try_emplace({Name, Height, Style.Bits, Pitch});
    if (isNew) font->second = MakeFont(*this);
    return font->second;
}

const TClassInfo TFont::Info = PublishedObject("TFont", {
                                                            P<&TFont::Charset>("Charset"),
                                                            P<&TFont::Color>("Color"),
                                                            P<&TFont::Height>("Height").Pixels(),
                                                            P<&TFont::Name>("Name"),
                                                            P<&TFont::Pitch>("Pitch"),
                                                            P<&TFont::Style>("Style"),
                                                        });
