#include "ports/port_simulator.h"

#include "base/arithmetic.h"
#include "base/disk_file.h"
#include "base/folders.h"

namespace {

// A step is ">", the expected byte, any character, the answer: ">01 02".
constexpr int stepExpectedAt = 1, stepAnswerAt = 4, stepLength = 6;

QByteArray ScriptByte(const QByteArray& steps, int at) {
    const QByteArray digits = steps.mid(at, 2);
    if (digits.size() != 2 || !isxdigit(quint8(digits[0])) || !isxdigit(quint8(digits[1])))
        throw EConvertError(u"Не шестнадцатеричный байт в рабочем файле: "_s + From1251(digits));
    return QByteArray::fromHex(digits);
}

}  // namespace

TTypeDesc TPortSimulator::Describe() {
    return {{fkService, 5},
            fbNoFlags,
            {F<&TPortSimulator::FileName>(u"FileName"_s, u"Имя рабочего файла"_s, dtTuning),
             F<&TPortSimulator::ReceivedString>(u"ReceivedString"_s, u"Принятая строка"_s, dtComputed)},
            {PortRef<&TPortSimulator::Port>(u"Порт-приемник"_s)}};
}

void TPortSimulator::LoadScript() {
    constexpr int longestLine = 255, mostBlocks = 30;
    const QByteArray text = ReadFileStart(ResolvePath(FileName), longestLine + 1);
    script = text.first(std::ranges::find_if(text, [](char c) { return c == '\r' || c == '\n'; }) - text.begin());
    if (script.size() > longestLine || script.count('}') > mostBlocks) ThrowOutOfRange();
    steps.clear();
    ReceivedString.clear();
    Ok = true;
}

void TPortSimulator::Serve() {
    if (!Ok) LoadScript();
    if (!Port || !Port->EnsureConnected()) return;
    if (const QByteArray byte = Port->Read(1); !byte.isEmpty()) Answer(byte);
}

// The request is taken out first and put back only when it goes on, so that any fault ends it.
void TPortSimulator::Answer(const QByteArray& byte) {
    const QString received = std::exchange(ReceivedString, {}) + From1251(byte);
    QByteArray block = std::exchange(steps, {});
    if (block.isEmpty()) {
        const qsizetype start = script.indexOf("{>" + byte.toHex().toUpper()), end = script.indexOf('}', start);
        if (start < 0 && byte == "d") return;
        Assert(start >= 0 && end > start, u"Неизвестная команда"_s);
        block = script.sliced(start + 1, end - start - 1);
    }
    Assert(block.startsWith('>') && ScriptByte(block, stepExpectedAt) == byte,
           u"Несоответствие ожидаемых и полученных данных"_s);
    Port->Write(ScriptByte(block, stepAnswerAt));
    steps = block.mid(stepLength);
    if (!steps.isEmpty()) ReceivedString = received;
}
