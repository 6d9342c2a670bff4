#include "blocks/operator/operator_interface.h"

#include <bit>

#include "engine/project.h"

TTypeDesc TInterf::Describe() {
    return {{fkOperator, 0},
            fbUpperOnly,
            {F<&TInterf::Command>(u"Command"_s, u"Команда"_s, dtCommandSU),
             F<&TInterf::Edited>(u"Edited"_s, u"Cобытие ввода данных"_s, dtComputed),
             F<&TInterf::Ilock>(u"Ilock"_s, u"Признак блокировки ввода, делает примитив невидимым"_s, dtStatus),
             F<&TInterf::SelfBit>(u"SelfBit"_s, u"Бит-идентификатор события ввода"_s, dtEditorSU)},
            {R<&TInterf::Receipt>(rkAny, u"InpQuits"_s, u"Ссылка на квитанцию о событиях ввода"_s, acOptionalSU),
             R<&TInterf::LockIn>(rkBool, u"ILock"_s, u"Признак блокировки ввода"_s, acOptional)}};
}

void TInterf::Accept(bool input) {
    pending = input && !Ilock;
    if (pending) Flags |= fbCommandsChanged;
}

void TInterf::ExecCommand(int n) {
    Accept(!IsField<&TFBObj::Command>(n) || (Command & 1));
    if (IsField<&TFBObj::Command>(n)) Command = 0;
}

bool TInterf::Accepts(int n, TFieldValue& value) {
    return !(Ilock && IsField<&TFBObj::Command>(n)) && TFBObj::Accepts(n, value);
}

bool TValueInput::Accepts(int n, TFieldValue& value) {
    const bool locked = Ilock && n == TypeInfo().FieldNamed(u"EdVal") && SecurityLevel() != smEditor;
    return !locked && TInterf::Accepts(n, value);
}

void TInterf::Serve() {
    if (!Ok) pending = false;
    Ok = true;
    Assert(HasFlag(fbUpperOnly) != HasFlag(fbLowerOnly),
           u"Интерфейсные ФБ пока могут работать ТОЛЬКО на НУ или ТОЛЬКО на СУ"_s);
    const bool accepted = std::exchange(pending, false) && !Ilock;
    if (accepted && Receipt) *Receipt |= SelfBit;
    if (RunsElsewhere()) return;
    Edited = accepted;
    Ilock = LockIn.Or(false);
}

QString TInterf::CheckConfig() {
    const int bits = std::popcount(quint32(SelfBit));
    if (bits == 1 || (bits == 0 && IsBuiltInMember(*this))) return {};
    return (Project() ? Project()->GetFullFBName(this) : Name()) + u"\r\n"_s +
           (bits == 0 ? u"Не установлено значение бита идентификации"_s : u"Неверное значение бита идентификации"_s) +
           u"\r\n"_s;
}
