#include "ports/modbus_request.h"

#include "base/arithmetic.h"
#include "engine/project.h"
#include "ports/modbus_port.h"

namespace {

constexpr int mostAnswerBytes = 250, leastAnswerBytes = 10;

// The functions whose request is a row of words.
bool TakesWords(int function) {
    return (function >= 1 && function <= 6) || function == 8 || function == 24;
}

quint16 ElementAsWord(TFBVectorBase& vector, int n) {
    const TStorage kind = vector.ElemType();
    if (kind == fdtFloat) return quint16(Round<qint64>(NumberValue(vector.Element(n), kind)));
    Assert(kind >= fdtBool && kind <= fdtLong, u"Вектор посылки должен быть числовым"_s);
    return quint16(IntegerValue(vector.Element(n), kind));
}

}  // namespace

TTypeDesc TNolBus::Describe() {
    // Names of values and no command list: a list would bring menu masks, which these blocks have never had, and all
    // tags behind them would have other numbers than at the master servers in use.
    static const TValueNames commands{{u"<Нет команды>"_s, u"послать сообщение"_s, u"подключить порт"_s}, {}};
    static const TValueNames messages{
        {u"нет сообщения"_s, u"ошибка CRC в принятых данных"_s, u"Время на получение сообщения истекло Time-Out"_s,
         u"нет Conect порта"_s, u"не удалось подключить порт"_s, u"сообщение послано"_s, u"занят жду ответа"_s,
         u"сообщение принято"_s},
        {}};
    static const TValueNames forming{{u"просто послать вектор"_s, u"сформировать потом послать"_s}, {}};
    constexpr TFBKey vector{fkParamVector, 1};
    return {{fkBus, 1},
            fbLink,
            {Again<TFBObj>(u"Command").Names(commands), F<&TNolBus::Got>(u"Got"_s, u"Принятые данные"_s, dtStatusSU),
             F<&TNolBus::Waiting_time>(u"Waiting_time"_s, u"Время ожидания ответа в тиках"_s, dtTuning),
             F<&TNolBus::Message>(u"Message"_s, u"Последние актуальное сообщение системы"_s, dtStatus).Names(messages),
             F<&TNolBus::N>(u"N"_s, u"количество принятых байт без CRC"_s, dtStatus),
             F<&TNolBus::Forming>(u"Forming"_s, u"формирование посылки"_s, dtSetPoint).Names(forming)},
            {R<&TNolBus::Port>(rkFB, u"Port"_s, u"Порт ввода/вывода"_s, acOptional).Target(fkPort),
             R<&TNolBus::SendVec>(rkFB, u"Send"_s, u"Вектор посылки"_s, acOptional).Target(vector),
             R<&TNolBus::GotVec>(rkFB, u"Got"_s, u"Вектор принятых данных"_s, acOptional).Target(vector),
             R<&TNolBus::Address>(rkInt, u"Adr"_s, u"Адрес устроцства в сети"_s, acOptional),
             R<&TNolBus::ElementCount>(rkByte, u"N"_s, u"Число элементов вектор предназначеных для посылки"_s,
                                       acOptional)}};
}

QString TNolBus::ValueName(int n, const TFieldValue& value) const {
    if (IsField<&TNolBus::Message>(n) && value.Raw > bmReceived) return u" "_s;
    return TFBObj::ValueName(n, value);
}

QString TNolBus::CheckConfig() {
    const QString fullName = Project()->GetFullFBName(this);
    QString text;
    if (!Port || !SendVec || !GotVec || !Address || !ElementCount)
        text = fullName + u" Не назначена хотябы одна из ссылок"_s;
    if (!GotVec) return text;
    if (GotVec->ChildCount() > mostAnswerBytes)
        AddLine(text, fullName + u" Слишком большой вектор приема данных необходимо не более 250 элементов вектора"_s);
    if (GotVec->ChildCount() < leastAnswerBytes)
        AddLine(text,
                fullName + u" Слишком маленький вектор приема данных необходимо от 10 до 250 элементов вектора"_s);
    if (GotVec->ElemType() != fdtByte) AddLine(text, fullName + u" Вектор приема данных должен иметь тип Byte"_s);
    return text;
}

void TNolBus::ExecCommand(int) {
    const qint32 command = std::exchange(Command, 0);
    if (command != bcSend && command != bcConnect) return;
    Message = bmNone;
    if (!Port) return;
    if (command == bcSend) return Send();
    Port->Open();
    if (Port->Connected != psConnected) Message = bmCannotConnect;
}

void TNolBus::Send() {
    if (Port->Connected != psConnected || waiting) {
        Message = waiting ? bmBusy : bmNotConnected;
        return;
    }
    const QByteArray request = Request(), frame = WithModBusCrc(request);
    asked = request.left(2);
    Port->DiscardInput();
    Port->Write(frame);
    answer.clear();
    waiting = true;
    waitTimer.Start();
    Message = bmSent;
}

QByteArray TNolBus::Request() const {
    const int wanted = ElementCount.Or(0), count = SendVec && SendVec->ChildCount() >= wanted ? wanted : 0;
    QByteArray bytes;
    if (Forming) bytes += char(Address.Or(0));
    for (int n = 1; n <= count; ++n) {
        const quint16 word = ElementAsWord(*SendVec, n);
        if (Forming && n > 1) bytes += char(word >> 8);
        bytes += char(word);
        if (Forming && n == 1 && !TakesWords(word & 0xFF)) break;
    }
    return bytes;
}

void TNolBus::Serve() {
    if (!Ok) {
        waiting = false;
        Message = bmNone;
        Ok = true;
    }
    if (waiting) Receive();
}

// On a real line the answer comes in pieces, so a wrong CRC counts only once the line is silent.
void TNolBus::Receive() {
    Got.clear();
    const int room = MaxModBusData - int(answer.size());
    if (Port && Port->Connected == psConnected && room > 0)
        if (const QByteArray piece = Port->Read(room); !piece.isEmpty()) {
            answer += piece;
            silence.Start();
        }
    if (answer.size() < MinModBusFrame) {
        if (qint64(waitTimer.Elapsed()) <= Waiting_time) return;
        Message = bmTimeout;
    } else {
        const bool right = IsModBusFrame(answer);
        if (!right && silence.Elapsed() < ModBusSilence) return;
        if (right && IsLateAnswer()) return answer.clear();
        answer.chop(ModBusCrcSize);
        N = quint8(std::min<qsizetype>(answer.size(), mostAnswerBytes));
        Message = right ? bmReceived : bmCrcError;
        if (right) TakeAnswer();
    }
    waiting = false;
}

// A slave answers under its own address, unless it was called by one that is for any, and names the function, with its
// upper bit set in a refusal.
bool TNolBus::IsLateAnswer() const {
    constexpr quint8 lastSlave = 247, functions = 0x7F;
    const quint8 slave = asked.isEmpty() ? 0 : quint8(asked[0]);
    if (slave < 1 || slave > lastSlave) return false;
    return quint8(answer[0]) != slave || (asked.size() > 1 && ((answer[1] ^ asked[1]) & functions) != 0);
}

void TNolBus::TakeAnswer() {
    for (const char byte : std::as_const(answer)) Got += QString::number(quint8(byte));
    if (!GotVec || GotVec->ElemType() != fdtByte || GotVec->ChildCount() < N) return;
    for (int n = 1; n <= N; ++n) GotVec->At<quint8>(n) = quint8(answer[n - 1]);
}
