#include "blocks/vectors/masks.h"

#include <QStringList>

TVectorDesc TFBEnumOR::Describe() {
    using T = TMasked<quint8>;
    return {{fkVector, 10},
            fbLink,
            rkByte,
            u"Исследуемоe перечисление"_s,
            {E<&T::Mask>(u"EORMask_"_s, u"Исследуемые биты "_s, dtTuning),
             E<&T::Result>(u"EnumOR_"_s, u"Результат (перечислимое вошло в маску) от "_s, dtStatus)}};
}

// The mask of an enumeration is shown by the names of the marked values.
QString TFBEnumOR::ElementText(int e, int row, const TFieldValue& value) const {
    if (!IsRow<&TMasked<quint8>::Mask>(row)) return {};
    const quint32 mask = value.Raw;
    QStringList names;
    for (quint32 i = 0; i < 32; ++i) {
        if (!(mask >> i & 1)) continue;
        const QString name = ElementValueName(e, {fdtByte, i});
        names << (name.isEmpty() ? u'<' + QString::number(i) + u'>' : name);
    }
    return mask ? names.join(u", "_s) : u"<Empty>"_s;
}

TVectorDesc TFBSetOR::Describe() {
    using T = TMasked<quint32>;
    return {{fkVector, 11},
            fbLink,
            rkLong,
            u"Исследуемоe множество"_s,
            {E<&T::Mask>(u"SORMask_"_s, u"Исследуемые биты "_s, dtTuning),
             E<&T::Result>(u"SetOR_"_s, u"Результат (перечислимое вошло в маску) от "_s, dtStatus)}};
}

QString TFBSetOR::ElementText(int e, int row, const TFieldValue& value) const {
    return IsRow<&TMasked<quint32>::Mask>(row) ? ElementValueName(e, value) : QString();
}

TVectorDesc TFBSetAND::Describe() {
    using T = TMasked<quint32>;
    return {{fkVector, 12},
            fbLink,
            rkLong,
            u"Исследуемоe множество"_s,
            {E<&T::Mask>(u"SANDMask_"_s, u"Исследуемые биты "_s, dtTuning),
             E<&T::Result>(u"SetAND_"_s, u"Результат (перечислимое совпало с маской) от "_s, dtStatus)}};
}

QString TFBSetAND::ElementText(int e, int row, const TFieldValue& value) const {
    return IsRow<&TMasked<quint32>::Mask>(row) ? ElementValueName(e, value) : QString();
}
