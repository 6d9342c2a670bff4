#include "forms/drives/measured_value.h"

#include "base/arithmetic.h"
#include "base/format.h"

namespace {

qint32 WholeMeasured(float value) {
    return std::isfinite(value) ? Round<qint32>(std::clamp<double>(value, INT32_MIN, INT32_MAX)) : 0;
}

TPropsRow& AddMeasuredText(TRows& line, const float& value, const qint32& count) {
    QLabel* label = NewValueLabel();
    label->setMinimumWidth(label->fontMetrics().horizontalAdvance(u"00000 (000 измерений)"_s) + 12);
    return line.Add(label).OnRefresh([label, &value, &count] {
        label->setText(count > 0 ? Format(u"%d (%d измерений)", WholeMeasured(value), count) : u"Нет данных"_s);
    });
}

}  // namespace

TRows& AddUluParamShowFrame(TRows& rows, TPlantAccess& access, const QString& title, float& value, qint32& count) {
    TRows& group = rows.Group(title);
    TRows& line = group.SideBySide();
    AddMeasuredText(line, value, count);
    const auto reset = [&] {
        const auto locked = access.Lock();
        value = 0, count = 0;
    };
    if (access.RunsPlant()) line.Button(u"Сброс"_s, reset).EnabledIf([&] { return count > 0; });
    return group;
}

TRows& AddUluParamTuneFrame(TRows& rows, TPlantAccess& access, TFBDraft& draft, int field, float& value,
                            qint32& count) {
    TFB& fb = draft.FB;
    TRows& line = rows.Line(fb.FieldHint(field));
    TEditRow& tuning = line.Edit(field);
    if (!access.RunsPlant()) return line;

    AddMeasuredText(line, value, count);
    const auto takeOver = [&, field] {
        const auto locked = access.Lock();
        const TStorage kind = fb.FieldStorageKind(field);
        draft.Write(field, TFieldValue::Of(kind, ClampToStorageKind(WholeMeasured(value), kind)));
        tuning.Load();
    };
    const auto reset = [&, field] {
        const auto locked = access.Lock();
        value = float(fb.FieldValue(field).Number()), count = 0;
    };
    const auto usable = [&, field] { return count > 0 && fb.CanOperatorSetField(field); };
    line.Button(u"Задать "_s, takeOver).Hint(u"Задать вычисленное"_s).EnabledIf(usable);
    line.Button(u"Сброс"_s, reset).EnabledIf(usable);
    return line;
}
