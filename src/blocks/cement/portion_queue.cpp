#include "blocks/cement/portion_queue.h"

#include "base/arithmetic.h"
#include "base/format.h"
#include "engine/naming.h"

TTypeDesc TFBPortion::Describe() {
    return {
        {fkService, 28},
        fbNoFlags,
        {F<&TFBPortion::NSamples>(u"NSamples"_s, u"Количество необработанных порций"_s, dtSavedStatus),
         F<&TFBPortion::NPrecGB>(
             u"NPrecGB"_s, u"Количество порций, поступивших в  завершенный ГБ и еще необработанных"_s, dtSavedStatus)},
        {R<&TFBPortion::Vector>(rkFB, u"Vector"_s, u"Вектор-результат"_s, acRequired).Target(fkParamVector)},
        {{u"Т-порция"_s},
         {u"Е-порция"_s},
         {u"А-порция"_s},
         {u"Lag-порция"_s},
         {u"No-порция"_s},
         {u"оценка ГБ"_s},
         {u"очистка очереди"_s},
         {u"1-порция"_s},
         {u"2-порция"_s},
         {u"3-порция"_s},
         {u"4-порция"_s},
         {u"5-порция"_s},
         {u"6-порция"_s},
         {u"7-порция"_s}}};
}

void TFBPortion::InitRefs() {
    TFBObj::InitRefs();
    components = 0;
    if (Vector) {
        const bool fits = Vector->ElemType() == fdtFloat && Vector->ChildCount() > 0;
        if (!fits) Vector = nullptr;
        Assert(fits, u"Вектор-результат должен состоять из вещественных элементов: "_s + DescribeFB(this));
        components = Vector->ChildCount();
    }
    for (TPortion& portion : portions) portion.resize(size_t(components));
}

void TFBPortion::Serve() {
    // Portions are entered by those who may tune.
    MenuMask = SecurityLevel() >= smTuning ? 0x3FFF : 0x3FF0;
}

void TFBPortion::ExecCommand(int n) {
    if (!IsField<&TFBObj::Command>(n) || Command <= 0) return;
    Assert(Vector, u"Нет вектора-результата у "_s + DescribeFB(this));
    NSamples = std::min(NSamples, MaxPortions);
    NPrecGB = std::min(NPrecGB, NSamples);
    enum { push = 1, pushAndMark, pop, sumUnmarked, join, sumMarked, clear, showFirst };
    switch (Command) {
        case push: Push(); break;
        case pushAndMark:
            Push();
            NPrecGB = NSamples;
            break;
        case pop: Pop(); break;
        case sumUnmarked: Show(Sum(NPrecGB, NSamples)); break;
        case join: JoinLastTwo(); break;
        case sumMarked: Show(Sum(0, NPrecGB)); break;
        case clear: Clear(); break;
        default:
            if (Command < showFirst + MaxPortions) Show(portions[size_t(Command - showFirst)]);
    }
}

void TFBPortion::Clear() {
    NSamples = NPrecGB = 0;
    for (TPortion& portion : portions) std::ranges::fill(portion, 0.0f);
}

// Moves the result vector into the queue, unless the vector is empty or the queue is full.
void TFBPortion::Push() {
    TPortion portion(size_t(components), 0.0f);
    float sum = 0;
    for (int i = 0; i < components; ++i) sum += portion[size_t(i)] = Vector->At<float>(i + 1);
    if (!(sum > 0) || NSamples == MaxPortions) return;
    portions[NSamples++] = std::move(portion);
    Show(TPortion(size_t(components), 0.0f));
}

void TFBPortion::Pop() {
    if (NSamples == 0) return;
    Show(portions[0]);
    std::ranges::fill(portions[0], 0.0f);
    std::ranges::rotate(portions, portions.begin() + 1);
    --NSamples;
    if (NPrecGB > 0) --NPrecGB;
}

// A marked portion is never joined with an unmarked one.
void TFBPortion::JoinLastTwo() {
    if (NSamples < 2 || NSamples - NPrecGB == 1) return;
    TPortion &last = portions[NSamples - 1u], &before = portions[NSamples - 2u];
    before = Sum(NSamples - 2, NSamples);
    std::ranges::fill(last, 0.0f);
    if (NPrecGB == NSamples) --NPrecGB;
    --NSamples;
}

void TFBPortion::Show(const TPortion& portion) {
    for (int i = 0; i < components; ++i) Vector->At<float>(i + 1) = portion[size_t(i)];
}

TFBPortion::TPortion TFBPortion::Sum(int from, int to) const {
    TPortion sum(size_t(components), 0.0f);
    for (int k = from; k < to; ++k)
        for (size_t i = 0; i < sum.size(); ++i) sum[i] = Narrow<float>(sum[i] + portions[size_t(k)][i]);
    return sum;
}

void TFBPortion::SaveSettingsExtra(TByteWriter& file) {
    for (const TPortion& portion : portions)
        for (const float value : portion) file.Put<float>(value);
}

void TFBPortion::LoadSettingsExtra(TByteReader& file) {
    for (TPortion& portion : portions)
        for (float& value : portion) value = file.Get<float>();
}

QStringList TFBPortion::SettingsExtraNames() const {
    QStringList names;
    for (int portion = 1; portion <= MaxPortions; ++portion)
        for (int i = 1; i <= components; ++i) names << Format(u"%d. %s", portion, Vector->FieldName(i));
    return names;
}
