#include "blocks/cement/laboratory/spectrometer.h"

#include <QRandomGenerator>

#include "base/format.h"
#include "engine/naming.h"

namespace {

template <TStorage Elements>
bool IsVectorOf(const TFB& fb, QString& refusal) {
    const auto* vector = dynamic_cast<const TFBVectorBase*>(&fb);
    if (vector && vector->ElemType() == Elements) return true;
    refusal = Format(u"Нужен вектор с элементами типа \"%s\"", StorageNames[Elements]);
    return false;
}

template <auto M>
TFieldRow ResultField(const QString& name, const QString& caption, TDataType type) {
    return FieldAt(name, caption, type, StorageOf<typename TMemberOf<decltype(M)>::Value>(),
                   [](TFB& fb) -> void* { return &(static_cast<TFBLabX&>(fb).Result.*M); });
}

int RandomBelow(int limit) {
    return QRandomGenerator::global()->bounded(limit);
}

}  // namespace

TLabXResList::TEntry& TLabXResList::Add(const TLabXRes& result, TDateTime arrival) {
    entries.push_back({result, arrival});
    if (entries.size() > MaxCount) entries.pop_front();
    return entries.back();
}

TTypeDesc TFBLabX::Describe() {
    static const TValueNames models{{u"Lab3500"_s, u"ARL"_s}, {}};
    return {
        kySpectrometer,
        fbUpperOnly,
        {F<&TFBLabX::Model>(u"Model"_s, u"Модель спектрометра"_s, dtEditor).Names(models),
         F<&TFBLabX::Status>(u"Status"_s, u"Номер состояния"_s, dtStatus),
         F<&TFBLabX::OnAnalysArrived>(u"OnAnalysArrived"_s, u"Событие прихода анализов"_s, dtStatus),
         ResultField<&TLabXRes::Index>(u"Index"_s, u"Индекс последнего результата"_s, dtStatus),
         ResultField<&TLabXRes::Sample>(u"Sample"_s, u"Имя Образца"_s, dtStatus),
         ResultField<&TLabXRes::Calibr>(u"Calibr"_s, u"Калибровка"_s, dtStatus),
         F<&TFBLabX::Simulate>(u"Simulate"_s, u"Имитация прихода анализа"_s, dtWorkData),
         F<&TFBLabX::RecvPause>(u"RecvPause"_s, u"Максимальная пауза при приёме символов одной строки"_s, dtTuning)},
        {R<&TFBLabX::LabX>(rkFB, u"LabX"_s, u"Порт для связи с Lab3500"_s, acRequired).Target(fkPort),
         R<&TFBLabX::Log>(rkFB, u"Log"_s, u"Порт для лога"_s, acOptional).Target(fkPort),
         R<&TFBLabX::Copy>(rkFB, u"Copy"_s, u"Порт для копирования данных"_s, acOptional).Target(fkPort),
         R<&TFBLabX::Samples>(rkFB, u"Samples"_s, u"Список образцов"_s, acOptional)
             .Target(fkParamVector)
             .Checked(IsVectorOf<fdtStr>),
         R<&TFBLabX::Data>(rkFB, u"Data"_s, u"Результат измерений"_s, acRequired)
             .Target(fkParamVector)
             .Checked(IsVectorOf<fdtFloat>)}};
}

void TFBLabX::InitRefs() {
    const TFBPort* before = LabX;
    TFB::InitRefs();
    if (Samples && Samples->ElemType() != fdtStr) Samples = nullptr;
    if (Data && Data->ElemType() != fdtFloat) Data = nullptr;
    if (LabX != before) DropReport();

    const auto expectBound = [this](const TFB* bound, int n) {
        if (!bound && RefTarget(n).FB) throw EAssert(u"Неверный тип ФБ: "_s + DescribeFBRef(*this, n));
    };
    expectBound(LabX, RefNo<&TFBLabX::LabX>());
    expectBound(Log, RefNo<&TFBLabX::Log>());
    expectBound(Copy, RefNo<&TFBLabX::Copy>());
    expectBound(Samples, RefNo<&TFBLabX::Samples>());
    expectBound(Data, RefNo<&TFBLabX::Data>());
}

void TFBLabX::Start() {
    lines = {};
    Status = awaitsAnything;
    idle.Start();
    ResetAnalysis();
    WriteLog({});
}

void TFBLabX::Serve() {
    Ok = true;
    if (std::exchange(Simulate, false)) SimulateSample(RandomSample());
    OnAnalysArrived = false;
    if (publishPending) PublishAnalysis();
    if (!LabX) return;
    // Asked first, because EnsureConnected may mend a broken link at once.
    if (LabX->Connected != psConnected) DropReport();
    if (LabX->EnsureConnected()) Listen();
}

// ── The line ────────────────────────────────────────────────────────────────────────────────────────────────────────

void TFBLabX::Listen() {
    constexpr quint32 longestIdle = 60000;  // ten minutes
    const auto line = ReadLine();
    if (LabX->Connected != psConnected) return DropReport();
    if (!line) {
        if (!idle.Running()) idle.Start();
        if (idle.Elapsed() > longestIdle) Status = awaitsAnything;
        return;
    }
    idle.Reset();
    if (line->Truncated) WriteLog(u"ERROR!!! Record truncated!!!!"_s);
    if (Model == lab3500) ParseLab3500(line->Text);
    if (Model == arl) ParseArl(line->Text);
}

// Byte by byte, so that what follows the line stays in the port for the next cycle.
std::optional<TLineAssembler::TLine> TFBLabX::ReadLine() {
    constexpr int mostBytesInCycle = 4096;
    std::optional<TLineAssembler::TLine> line;
    QByteArray heard;
    while (!line && heard.size() < mostBytesInCycle) {
        const QByteArray byte = LabX->Read(1);
        if (byte.isEmpty()) {
            line = lines.TakeSilence(RecvPause);
            break;
        }
        heard += byte;
        line = lines.Take(byte[0]);
    }
    if (!heard.isEmpty() && Copy && Copy->EnsureConnected()) Copy->Write(heard);
    return line;
}

// What comes after a break in the link may belong to another sample.
void TFBLabX::DropReport() {
    lines = {};
    if (Status > awaitsHeader && !OnAnalysArrived) ResetAnalysis();
    Status = awaitsAnything;
}

void TFBLabX::WriteLog(const QString& text) {
    constexpr int longestText = 65535;
    if (NodeRole() == nrClient) return;  // the ports are the server's
    if (Log && Log->EnsureConnected()) Log->Write(To1251(text.left(longestText) + u"\r\n"_s));
}

// ── Results ─────────────────────────────────────────────────────────────────────────────────────────────────────────

void TFBLabX::PublishAnalysis() {
    publishPending = false;
    WriteLog(Format(u"Sample=<%s> Calibr=<%s>", Result.Sample, Result.Calibr));
    if (Data) {
        QString oxides;
        for (int n = 1; n <= Data->ChildCount(); ++n)
            oxides += Format(u"%s=%6.2f ", Data->FieldName(n), Data->At<float>(n));
        WriteLog(oxides);
    }
    WriteLog({});
    OnAnalysArrived = true;
}

void TFBLabX::SimulateSample(const QString& sample) {
    constexpr int limit = 100;
    Result.Sample = sample;
    for (int n = 1; Data && n <= Data->ChildCount(); ++n)
        Data->At<float>(n) = float(RandomBelow(limit)) / float(RandomBelow(limit) + 1);
    publishPending = true;
}

QString TFBLabX::RandomSample() {
    const int count = Samples ? Samples->ChildCount() : 0;
    return count ? Samples->At<QString>(RandomBelow(count) + 1) : QString();
}
