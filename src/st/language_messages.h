// Every text in which the compiler of programs tells an engineer what is wrong, in one place. %s and %d are filled in
// by the parser; the wording is the system's own.
#pragma once

#include <QStringView>

namespace StMsg {

// The compilation as a whole.
constexpr QStringView Success = u"Компиляция успешна";
constexpr QStringView Empty = u"Выражение пусто";
constexpr QStringView UnknownKind = u"Неизвестен тип результата";
constexpr QStringView Internal = u"Внутренний сбой";
constexpr QStringView NoReferences = u"Не назначена событие OnStPar в компиляторе";
constexpr QStringView TooDeep = u"Слишком большая вложенность программы";
constexpr QStringView LongText = u"Превышен размер текста калькулятора";
constexpr QStringView LongCode = u"Слишком длинный код калькулятора";
constexpr QStringView LongLinks = u"Слишком длинный список связей калькулятора";

// Assignments and variables.
constexpr QStringView BadTarget = u"Неверный тип переменной (%s), которой присваивается значение";
constexpr QStringView BadFloatVar = u"Неверное имя вещественной переменной (%s)";
constexpr QStringView BadIntVar = u"Неверное имя целой переменной (%s)";
constexpr QStringView BadStrVar = u"Неверное имя строковой переменной (%s)";
constexpr QStringView BadBoolVar = u"Неверное имя логической переменной (%s)";
constexpr QStringView NoParam = u"Параметр пуст";
constexpr QStringView ParamRange = u"Номер параметра (%%%d) должен быть в диапазоне %d-%d";
constexpr QStringView UnknownName = u"Имя параметра (%s) не найдено в списке параметров.";
constexpr QStringView NamesUnsupported = u"Имена параметров (%s) не поддерживаются, используйте номера параметров.";
constexpr QStringView BlankInName = u"В имени параметра (%s) пробел не допустим.";
constexpr QStringView BadNameChar =
    u"Имя параметра (%s) должно начинаться с буквы или подчеркивания,\r\nв имени допустимы буквы, цифры, точки и "
    u"подчеркивания, а не <%s>.";
constexpr QStringView TooManyParams = u"Слишком много параметров в калькуляторе. Разделите его на два";
constexpr QStringView ResultNotBool = u"Параметр-результат %s должен быть типа Boolean";
constexpr QStringView ParamNotBool = u"Параметр %s должен быть типа Boolean";
constexpr QStringView ResultNotFloat = u"Параметр-результат %s должен быть вещественным";
constexpr QStringView ParamNotNumber = u"Параметр %s должен быть типа Float, Long, Int, Word или Byte";
constexpr QStringView FloatIntoOther =
    u"Параметр %s должен быть вещественным, поскольку ему присваивается вещественое выражение";
constexpr QStringView ResultNotInt = u"Параметр-результат %s должен быть типа Long, Int, Word или Byte";
constexpr QStringView ParamNotInt = u"Параметр %s должен быть типа Long, Int, Word или Byte";
constexpr QStringView IntIntoOther =
    u"Параметр %s должен быть типа Long, Int, Word или Byte, поскольку ему присваивается целое выражение";
constexpr QStringView ParamNotStr = u"Параметр %s должен быть типа String";

// Vectors and indices.
constexpr QStringView NoElements = u"В данном контексте НЕЛЬЗЯ использовать элементы массивов(%s).";
constexpr QStringView UnpairedIndex = u"Непарные квадратные скобки (%s).";
constexpr QStringView NoVectorName = u"Имя массива пусто (%s).";
constexpr QStringView NoIndex = u"Индексное выражение пусто (%s).";
constexpr QStringView NotNested = u"Имя массива (%s) не является массивом скалярных векторов.";
constexpr QStringView ThirdIndex = u"Параметр (%s) не может быть массивом.";
constexpr QStringView OddElements = u"Имя массива (%s) является массивом неидексируемого типа";
constexpr QStringView NotVector = u"Имя массива (%s) не является массивом";
constexpr QStringView OtherElements = u"Имя массива (%s) не является массивом с элементами %s типа";

// Literals and named values.
constexpr QStringView BadFloat = u"Неверная запись вещественого числа (%s)";
constexpr QStringView BadInt = u"Неверная запись целого числа (%s)";
constexpr QStringView QuoteInStr = u"В строковой константе не могут быть кавычки (%s)";
constexpr QStringView NoValueField = u"Для имени значения %s не найти дефолтное поле.";
constexpr QStringView ValueFieldType = u"Ошибка в %s. Именованные значения могут быть только у типов Byte и Long";
constexpr QStringView ValuesUnsupported = u"Ошибка в %s. Именованные значения не поддерживаются";
constexpr QStringView UnknownValue = u"Неверное имя значения %s для поля %s.";

// Expressions.
constexpr QStringView EmptyBool = u"Пустое Boolean выражение недопустимо";
constexpr QStringView EmptyFloat = u"Пустое вещественное выражение недопустимо";
constexpr QStringView EmptyInt = u"Пустое целочисленное выражение недопустимо";
constexpr QStringView EmptyStr = u"Пустое строковое выражение недопустимо";
constexpr QStringView NotBool = u"Такое Boolean выражение (%s) недопустимо";
constexpr QStringView NotFloat = u"Такое вещественное выражение (%s) недопустимо";
constexpr QStringView NotInt = u"Такое целочисленное выражение (%s) недопустимо";
constexpr QStringView NotStr = u"Такое строковое выражение (%s) недопустимо";

// Statement lists and blocks.
constexpr QStringView OpenStr = u"Незакрытая строковая константа <%s>";
constexpr QStringView ExtraBrace = u"Лишняя закрывающая фигурная скобка <%s>";
constexpr QStringView OpenBrace = u"Лишняя открывающая фигурная скобка <%s>";
constexpr QStringView ExtraSquare = u"Лишняя завершающая квадратная скобка <%s>";
constexpr QStringView OpenSquare = u"Отсутвует %d завершаюшая(их) квадратная(ых) скобка(ок) <%s>";
constexpr QStringView BadBlock = u"Нет закрывающей квадратной скобки или точки с запятой после неё (%s)";
constexpr QStringView UnknownStatement = u"Оператор непонятного типа (%s)";
constexpr QStringView BadStatement = u"Такой оператор (%s) недопустим";

// IF, FOR, BREAK, CONTINUE.
constexpr QStringView NoThen = u"Отсутствует THEN в (%s)";
constexpr QStringView EmptyThen = u"Пустая ветка THEN";
constexpr QStringView LongThen = u"Слишком длинная ветка THEN";
constexpr QStringView EmptyThenElse = u"Пустая ветка THEN..ELSE";
constexpr QStringView LongThenElse = u"Слишком длинная ветка THEN..ELSE";
constexpr QStringView EmptyElse = u"Пустая ветка ELSE";
constexpr QStringView LongElse = u"Слишком длинная ветка ELSE";
constexpr QStringView NoTo = u"В операторе FOR отсутствует TO в (%s)";
constexpr QStringView NoForAssign = u"В операторе For пропущено присваивание (%s)";
constexpr QStringView BadForVar = u"Неверное имя управляющей переменной цикла (%s)";
constexpr QStringView ForVarNotInt = u"Управляющая переменная цикла (%s) должна быть типа Int";
constexpr QStringView ForVarUsed = u"Управляющая переменная цикла (%s) уже используется в объемлющем цикле";
constexpr QStringView NoDo = u"В операторе FOR отсутствует DO в (%s)";
constexpr QStringView LongForBody = u"Слишком длинное тело оператора FOR";
constexpr QStringView LongForExit = u"Очень длинное тело оператора FOR";
constexpr QStringView OutsideLoop = u"%s вне цикла";
constexpr QStringView NotLoopVar =
    u"Управляющая переменная %s (использованная в %s) не используется в объемлющих циклах";

// CASE.
constexpr QStringView NoOf = u"В операторе CASE отсутствует OF в (%s)";
constexpr QStringView CaseNoOpen = u"В операторе CASE отсутствует открывающая квадратная скобка (%s)";
constexpr QStringView CaseNoClose = u"В операторе CASE отсутствует закрывающая квадратная скобка (%s)";
constexpr QStringView CaseNoBranches = u"В операторе CASE отсутствуют ветки условий (%s)";
constexpr QStringView CaseElseFirst = u"ELSE не может быть в первой ветке оператора CASE в (%s)";
constexpr QStringView CaseElseTwice = u"В ветке оператора CASE два раза присутствует ELSE в (%s)";
constexpr QStringView CaseAfterElse = u"Ветка оператора CASE не может быть после ELSE в (%s)";
constexpr QStringView CaseNoColon = u"В ветке оператора CASE отсутствует и двоеточие и ELSE в (%s)";
constexpr QStringView CaseNoValue = u"Пустое условие в ветке операторе CASE в (%s)";
constexpr QStringView CaseLongBranch = u"Очень длинная ветка в Case в (%s)";
constexpr QStringView CaseLongBranches = u"Слишком длинные ветки в Case";

// Calls of procedures.
constexpr QStringView UnknownProc = u"Неизвестное имя ST-процедуры %s";
constexpr QStringView ProcNotOnLower = u"ST-процедура %s не может быть вызвана на НУ";
constexpr QStringView ProcAsFunction = u"ST-процедура %s не может быть вызвана как %s функция";
constexpr QStringView WrongResult = u"ST-функция %s выдаёт %s значение, а требуется %s";
constexpr QStringView FunctionAsProc = u"%s ST-функция %s не может быть вызвана как процедура";
constexpr QStringView ExtraArgs = u"Лишние параметры <%s> (должно быть %d параметров) в вызове ST-процедуры %s";
constexpr QStringView ExtraBracket = u"Лишняя завершающая скобка в параметре <%s> ST-процедуры %s";
constexpr QStringView OpenBracket = u"Отсутствует завершающая скобка в параметре <%s> ST-процедуры %s";
constexpr QStringView NoArg = u"Отсутствует параметр %d в ST-процедуре %s";
constexpr QStringView BadArg = u"Неверный %d-ый параметр (%s) в ST-процедуре %s";
constexpr QStringView ArgError = u"Ошибка в %d-ом параметре (%s) в ST-процедуре %s - %s";
constexpr QStringView BitAsArg =
    u"Нельзя использовать элемент логического множества в качестве %d-го VAR-параметра (%s) в ST-процедуре %s";
constexpr QStringView UnknownArg = u"Неизвестное или недопустимое имя %d-го параметра (%s) в ST-процедуре %s";
constexpr QStringView ArgRefused = u"В параметре (%s) ST-процедуры %s ошибка - %s";
constexpr QStringView CheckFailed = u"Ошибка в реализации проверок параметров ST-процедуры %s";

// Relay lists.
constexpr QStringView RelayTail = u"Неоконченный оператор (НЕТ точки с запятой). Лишний хвост - %s";
constexpr QStringView ExtraRound = u"Лишняя завершающая круглая скобка <%s>";
constexpr QStringView OpenRound = u"Отсутвует завершаюшая круглая скобка <%s>";
constexpr QStringView BadRelay = u"Неверный формат операции (%s)";
constexpr QStringView NoRelaySign = u"Отсутвует код операции (%s)";
constexpr QStringView NoRelayName =
    u"Пустое имя параметра, возможно, что за знаком инверсии (/) вместо имени параметра идёт знак действия.";

// Names that lead where this program may not go; %s is the whole name of the block or the name as written.
constexpr QStringView FBNotOnLower = u"Мы комплируем для НУ, а ФБ %s нет на НУ";
constexpr QStringView FieldNotOnLower = u"Мы комплируем для НУ, а поля %s нет на НУ";
constexpr QStringView OutsideBlock = u"Ссылка %s должна указывать на свой ФБ или контроллер";
constexpr QStringView OutsideAggregate = u"%s находится в чужом агрегате";
constexpr QStringView WriteNoFB = u"Нельзя присваивать на НУ полю %s , так как ФБ %s отсутствует на НУ";
constexpr QStringView WriteNoField = u"Нельзя присваивать на НУ полю %s (тип доступа %s), так его нет на НУ";
constexpr QStringView WriteFromUpper =
    u"Нельзя присваивать на НУ полю %s (тип доступа %s), так как оно передаётся с СУ";
constexpr QStringView WriteFromLower =
    u"Нельзя присваивать на CУ полю %s (тип доступа %s), так как оно передаётся с НУ";
constexpr QStringView CheckFailedIn = u"В %s при компиляции найдены ошибки -- %s";

// Arguments that do not suit a parameter.
constexpr QStringView ArgNotSet = u"параметр должен быть задан";
constexpr QStringView ArgNoFB = u"параметр указывает на несуществующий ФБ";
constexpr QStringView ArgEmptyField = u"параметр указывает на пустое поле типа ФБ, а поле долждно быть назначено";
constexpr QStringView ArgEmptyVector = u"параметр указывает на элемент пуcтого вектора ФБ";
constexpr QStringView ArgOutsideVector = u"параметр указывает за пределы вектора ФБ";
constexpr QStringView ArgField = u"параметром должен быть ФБ, а не поле";
constexpr QStringView ArgNoField = u"параметр должен быть задан (сейчас - несуществующее поле)";
constexpr QStringView ArgOtherField = u"параметром %s должно быть %s, а не %s";
constexpr QStringView ArgCheckFailed = u"ошибка в реализации проверки параметра";
constexpr QStringView ArgNotField = u"параметром должен быть %s, а не поле";
constexpr QStringView ArgNotSetAs = u"параметр должен быть задан (как %s)";
constexpr QStringView ArgNowhere = u"Параметр указывает на несуществующий ФБ, а должен указывать на с %s";
constexpr QStringView ArgOtherFB = u"параметром должен быть \"%s\", а не \"%s\"";
constexpr QStringView ArgOtherType = u"Параметром должен быть %s, а не \"%s\"";

}  // namespace StMsg
