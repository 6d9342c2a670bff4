#include "engine/naming.h"

#include "base/format.h"
#include "engine/catalogue.h"
#include "engine/project.h"

QString FBTypeText(TFBKey key) {
    const TCatalogueEntry* entry = FindFBRegistrationByKey(key);
    if (!entry) entry = FindFBRegistrationByKey({key.Kind, key.Type, 0});
    if (const QString caption = RegistrationCaption(entry); !caption.isEmpty()) return caption;
    return key.Kind ? u"ФБ типа "_s + TypeKeyText(key) : u"Любой ФБ"_s;
}

QString NameWithType(const TFB& fb) {
    return (fb.Project() ? fb.Project()->GetFullFBName(&fb) : fb.Name()) + u" ("_s + FBTypeText(fb.Key()) + u')';
}

QString DescribeFB(const TFB* fb) {
    if (!fb) return u"<Nil>"_s;
    QString word = u"ФБ"_s;
    switch (fb->Kind) {
        case fkAggregate: word = u"агрегат"_s; break;
        case fkController: word = u"контроллер"_s; break;
        case fkModule: word = u"УСО"_s; break;
        case fkMonitor: word = u"монитор"_s; break;
    }
    QString name;
    try {
        name = fb->Project() ? fb->Project()->GetFullFBName(fb) : fb->Name();
    } catch (...) {
        name = u"<Error>"_s;
    }
    return Format(u"%s %s (%s, Ref=%d.%d.0)", word, name, FBTypeText(fb->Key()), fb->AgrNo, fb->Index);
}

QString DescribeFBRef(const TFB& fb, int n) {
    const TRefInfo* info = fb.RefInfo(n);
    Assert(n > 0 && info);
    const QString hint = info->Caption.isEmpty() ? QString() : u" \""_s + info->Caption + u'"';
    return Format(u"%s Refs[%s]%s", DescribeFB(&fb), info->Name.isEmpty() ? QString::number(n) : info->Name, hint);
}

QString ToggleUnderscorePrefix(const QString& text) {
    if (!text.startsWith(u'_')) return u'_' + text;
    qsizetype i = 0;
    while (i < text.size() && text[i] == u'_') ++i;
    return text.mid(i);
}

QString GetRefName(const TFB& fb, int n) {
    const TRefInfo* info = fb.RefInfo(n);
    return info && !info->Name.isEmpty() ? info->Name : u"Ссылка "_s + QString::number(n);
}

QString GetRefHint(const TFB& fb, int n) {
    const TRefInfo* info = fb.RefInfo(n);
    if (!info) return {};
    return info->Caption.isEmpty() ? QString::fromUtf16(RefKindNames[info->Kind]) : info->Caption;
}
