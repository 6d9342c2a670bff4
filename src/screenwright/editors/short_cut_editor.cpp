// Short cuts as menu files hold them: a key code, with a bit for each key that is held with it.
#include "screenwright/editors/registration.h"
#include "screenwright/editors/value_editors.h"

namespace {

constexpr std::pair<int, QStringView> heldKeys[] = {{0x2000, u"Shift+"}, {0x4000, u"Ctrl+"}, {0x8000, u"Alt+"}};
constexpr int keyF1 = 0x70, keyF24 = 0x87;
const QString noShortCut = u"(None)"_s;

QString KeyCodeName(int code) {
    static constexpr std::pair<int, QStringView> named[] = {
        {0x08, u"BkSp"}, {0x09, u"Tab"},   {0x0D, u"Enter"}, {0x1B, u"Esc"},  {0x20, u"Space"},
        {0x21, u"PgUp"}, {0x22, u"PgDn"},  {0x23, u"End"},   {0x24, u"Home"}, {0x25, u"Left"},
        {0x26, u"Up"},   {0x27, u"Right"}, {0x28, u"Down"},  {0x2D, u"Ins"},  {0x2E, u"Del"},
    };
    if ((code >= '0' && code <= '9') || (code >= 'A' && code <= 'Z')) return QChar(code);
    if (code >= keyF1 && code <= keyF24) return Format(u"F%d", code - keyF1 + 1);
    for (const auto& [number, name] : named)
        if (number == code) return name.toString();
    return Format(u"#%d", code);  // a key of old keyboards that has no name here
}

int ShortCutNamed(QStringView text) {
    for (const auto& [bit, name] : heldKeys)
        if (text.startsWith(name, Qt::CaseInsensitive)) {
            const int rest = ShortCutNamed(text.sliced(name.size()));
            return rest ? rest | bit : 0;
        }
    for (int code = 1; code <= 0xFF; ++code)
        if (SameText(KeyCodeName(code), text)) return code;
    return 0;
}

class TShortCutProperty : public TQvPropertyEditor {
public:
    using TQvPropertyEditor::TQvPropertyEditor;

    int GetAttributes() const override { return paValueList; }
    QString GetValue() const override {
        const int shortCut = int(Value().Int());
        QString held;
        for (const auto& [bit, name] : heldKeys)
            if (shortCut & bit) held += name;
        return shortCut ? held + KeyCodeName(shortCut & 0xFF) : noShortCut;
    }
    void SetValue(const QString& typed) override {
        const QString text = typed.trimmed();
        const int shortCut = ShortCutNamed(text);
        if (!shortCut && !text.isEmpty() && !SameText(text, noShortCut)) throw EValue(WrongValueText);
        Set(shortCut);
    }
    QStringList GetValues() const override {
        QStringList all{noShortCut};
        for (const QString& held : {u"Ctrl+"_s, u"Ctrl+Alt+"_s})
            for (int letter = 'A'; letter <= 'Z'; ++letter) all << held + QChar(letter);
        for (const QString& held : {QString(), u"Ctrl+"_s, u"Shift+"_s, u"Shift+Ctrl+"_s})
            for (int f = 1; f <= 12; ++f) all << Format(u"%sF%d", held, f);
        return all + SplitNames("Ins, Shift+Ins, Ctrl+Ins, Del, Shift+Del, Ctrl+Del, Alt+BkSp, Shift+Alt+BkSp");
    }
};

}  // namespace

void RegisterShortCutEditor() {
    RegisterPropertyEditor<quint16, TShortCutProperty>(&TComponent::Info, "ShortCut");
}
