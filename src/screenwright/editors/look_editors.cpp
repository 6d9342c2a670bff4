// Colours, cursors, fonts, pens and captions. A dialog sets only what the engineer has changed in it: clBtnFace stays a
// name, and a font that this machine lacks keeps its own.
#include <QApplication>
#include <QColorDialog>
#include <QFontDatabase>
#include <QFontDialog>
#include <QMetaEnum>

#include "base/color_names.h"
#include "frames/elements/library/shape.h"
#include "screenwright/editors/registration.h"
#include "screenwright/editors/value_editors.h"
#include "screenwright/glyph.h"
#include "widgets/icon.h"
#include "widgets/placement.h"

namespace {

class TColorProperty : public TIntegerProperty {
public:
    using TIntegerProperty::TIntegerProperty;

    int GetAttributes() const override { return paValueList | paDialog; }
    // A colour without a name reads as it is typed, $00BBGGRR: its decimal number tells nobody anything.
    QString GetValue() const override {
        const QString text = TIntegerProperty::GetValue();
        bool isNumber = false;
        const qint32 number = text.toInt(&isNumber);
        return isNumber ? ColorToString(quint32(number)) : text;
    }
    void Edit() override {
        const QColor before = ColorNamed(GetValue());
        QColorDialog dialog(before, QApplication::activeWindow());
        CenterOnScreen(dialog);
        if (dialog.exec() != QDialog::Accepted || dialog.selectedColor().rgb() == before.rgb()) return;
        const QColor chosen = dialog.selectedColor();
        Set(chosen.red() | chosen.green() << 8 | chosen.blue() << 16);
    }
    void ListDrawValue(const QString& text, QPainter& p, const QRect& r, bool isSelected) const override {
        constexpr int light = 192;
        const QColor color = ColorNamed(text);
        const QRect swatch(r.left() + 2, r.top() + 2, r.height() - 2, r.height() - 3);
        p.fillRect(swatch, color.value() > light ? QColor(Qt::black) : isSelected ? QColor(Qt::white) : color);
        p.fillRect(swatch.adjusted(1, 1, -1, -1), color);
        TIntegerProperty::ListDrawValue(text, p, r.adjusted(r.height() + 1, 0, 0, 0), isSelected);
    }

private:
    static QColor ColorNamed(const QString& text) {
        for (const TNumberName& n : TColor::Names)
            if (text == QLatin1StringView(n.Name)) return TColor(n.Number);
        return TColor(qint32(text.mid(1).toUInt(nullptr, 16)));
    }
};

// Qt hands out no pictures of its cursors, so glyphs/cursors has one for each shape, named like it.
class TCursorProperty : public TIntegerProperty {
public:
    using TIntegerProperty::TIntegerProperty;

    int ListMeasureHeight(int usual) const override { return std::max(usual, GlyphSize.height() + 2 * margin); }
    void ListDrawValue(const QString& text, QPainter& p, const QRect& r, bool isSelected) const override {
        const bool hasRoom = r.height() >= GlyphSize.height();  // a line of the list has, the row has not
        if (hasRoom) PictureOf(text).paint(&p, {r.topLeft() + QPoint(margin, margin), GlyphSize});
        const int indent = hasRoom ? GlyphSize.width() + 2 * margin : 0;
        TIntegerProperty::ListDrawValue(text, p, r.adjusted(indent, 0, 0, 0), isSelected);
    }

private:
    static constexpr int margin = 2;

    static QIcon PictureOf(const QString& name) {
        TCursor cursor;
        TTypeOf<TCursor>::Take(cursor, TIdent{name});
        const char* shape = QMetaEnum::fromType<Qt::CursorShape>().valueToKey(cursor.Q().shape());
        return NamedIcon(u"glyphs/cursors/"_s + QLatin1StringView(shape));
    }
};

class TPenStyleProperty : public TEnumProperty {
public:
    using TEnumProperty::TEnumProperty;

    void ListDrawValue(const QString& text, QPainter& p, const QRect& r, bool isSelected) const override {
        const QRect sample(r.left() + 1, r.top() + 1, 2 * r.height() - 2, r.height() - 2);
        TFramePen pen;
        pen.Style = TPenStyle(std::max<qsizetype>(GetValues().indexOf(text), 0));
        p.save();
        p.fillRect(sample, Qt::black);
        p.fillRect(sample.adjusted(1, 1, -1, -1), Qt::white);
        p.setPen(pen.Q());
        for (const int y : {sample.center().y(), sample.center().y() + 1})
            p.drawLine(sample.left() + 1, y, sample.right() - 1, y);
        p.restore();
        TEnumProperty::ListDrawValue(text, p, r.adjusted(2 * r.height(), 0, 0, 0), isSelected);
    }
};

class TFontNameProperty : public TStringProperty {
public:
    using TStringProperty::TStringProperty;

    int GetAttributes() const override { return paValueList | paReadOnly; }
    QStringList GetValues() const override { return QFontDatabase::families(); }
};

class TFontProperty : public TClassProperty {
public:
    using TClassProperty::TClassProperty;

    int GetAttributes() const override { return paSubProperties | paDialog | paReadOnly; }
    void Edit() override {
        TFont font;
        for (const QStringView part : {u"Name", u"Height", u"Style"})
            ::SetValue(font, TFont::Info, part, Inner().Get(part));
        QFont offered = font.Q();
        offered.setPointSize(std::max(qRound(offered.pixelSize() / pixelsPerPoint), 1));
        offered.setStyleName(QFontInfo(offered).styleName());  // the dialog finds a style only by its name
        QFontDialog dialog(QApplication::activeWindow());
        dialog.setOption(QFontDialog::DontUseNativeDialog);
        dialog.setCurrentFont(offered);
        CenterOnScreen(dialog);
        const QFont before = dialog.currentFont();  // as near as this machine has it
        if (dialog.exec() != QDialog::Accepted) return;

        const QFont chosen = dialog.selectedFont();
        if (chosen.family() != before.family()) Inner().Set(u"Name", chosen.family());
        if (chosen.pointSize() != before.pointSize())
            Inner().Set(u"Height", -qRound(chosen.pointSize() * pixelsPerPoint));
        const quint32 changed = StyleBits(chosen) ^ StyleBits(before);
        font.Style.Bits = (font.Style.Bits & ~changed) | (StyleBits(chosen) & changed);
        Inner().Set(u"Style", TTypeOf<TSetOf<TFontStyle>>::Put(font.Style));
    }

private:
    static constexpr double pixelsPerPoint = 96.0 / 72;  // of the screens that frames are drawn for

    static quint32 StyleBits(const QFont& f) {
        return quint32(f.bold() << fsBold | f.italic() << fsItalic | f.underline() << fsUnderline |
                       f.strikeOut() << fsStrikeOut);
    }
};

class TCaptionProperty : public TStringProperty {
public:
    using TStringProperty::TStringProperty;

    int GetAttributes() const override { return paAutoUpdate; }
};

class TQvModalResultProp : public TIntegerProperty {
public:
    using TIntegerProperty::TIntegerProperty;

    QStringList GetValues() const override {
        return SplitNames("mrNone,mrOk,mrCancel,mrAbort,mrRetry,mrIgnore,mrYes,mrNo,mrAll,mrNoToAll,mrYesToAll");
    }
    QString GetValue() const override { return GetValues().value(Value().Int(), TIntegerProperty::GetValue()); }
    void SetValue(const QString& text) override {
        for (int result = 0; const QString& name : GetValues()) {
            if (text.isEmpty() || SameText(name, text)) return Set(result);
            ++result;
        }
        TIntegerProperty::SetValue(text);
    }
};

}  // namespace

void RegisterLookEditors() {
    RegisterPropertyEditor<TColor, TColorProperty>();
    RegisterPropertyEditor<TCursor, TCursorProperty>();
    RegisterPropertyEditor<TPenStyle, TPenStyleProperty>();
    RegisterPropertyEditor<TFont, TFontProperty>();
    RegisterPropertyEditor<QString, TFontNameProperty>(&TFont::Info, "Name");
    RegisterPropertyEditor<QString, TCaptionProperty>(&TComponent::Info, "Caption");
    RegisterPropertyEditor<qint32, TQvModalResultProp>(&TComponent::Info, "ModalResult");
}
