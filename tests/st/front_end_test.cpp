#include <gtest/gtest.h>

#include <QElapsedTimer>

#include "base/text.h"
#include "st/program_fixture.h"

// a=5 b=7 c=2 n=$10005 w=40000 Mode=2 x=1.5 y=4 p=1 q=0 s='abc' t='xy' iv=10,20,30 fv=1.5,2.5 bv=0,1,1
TEST(Language, ProgramsComputeWhatTheyMean) {
    const struct {
        const char *Text, *Changes;
    } cases[] = {
        // Operators group to the left, the tables of precedence hold.
        {"a := 10 - 4 - 3", "a=3"},
        {"a := b + c * 2; x := b / c / 2", "a=11 x=1.75"},
        {"a := 100 DIV 7 MOD 5; b := $10 or 1 and 3", "a=4 b=17"},
        {"a := NOT a + b", "a=-13"},
        {"p := NOT q AND q", "p=0"},
        {"p := q OR p XOR p", "p=0"},
        {"q := 1 = 1 # 2 > 3 & 1 <> 1", "q=1"},
        {"x := -2.5 + 1e1*2; a := 0-5", "a=-5 x=17.5"},
        {"x := 1.5E-1", "x=0.15"},
        // Integers and floats.
        {"q := a > 4.5; p := a > 5", "p=0 q=1"},
        {"x := a DIV 2 + x", "x=3.5"},
        {"x := iv[2] + w; y := s[1]", "x=40020 y=97"},
        {"x := q ? 1 : p ? 2 : 3; a := x > 1 ? b : c", "a=7 x=2"},
        {"a := (b := 3) + 1; s := t := 'q'", "a=4 b=3 s='q' t='q'"},
        {"Мельница.Ток := %1", "Мельница.Ток=5"},
        {"x := Five + 1; a := Five; q := Yes", "x=6 q=1"},
        // Elements, bits and characters.
        {"iv[c+1] := iv[1] + 1; bv[1] := bv[2]", "iv[3]=11 bv[1]=1"},
        {"n[2] := n[1]; n[17] := False; q := n[3]", "n=7 q=1"},
        {"s[2] := t[1]; sv[1] := s + sv[2]", "s='axc' sv[1]='axc2'"},
        {"fvv[2][1] := fvv[1][2] * 2; x := fvv[2][c]", "x=4 fvv[2][1]=4"},
        {"r := p; r := q", "r=0"},
        // Named values belong to the field named before them.
        {"Mode := !Hand; q := Mode = !Hand; a := Mode!Auto", "a=2 Mode=3 q=1"},
        // Statements.
        {"IF a > 4 THEN IF b > 99 THEN a := 1 ELSE a := 2", ""},
        {"IF a > 4 THEN [IF b > 99 THEN a := 1] ELSE a := 2", ""},
        {"IF a > 4 THEN [IF b > 99 THEN a := 1 ELSE a := 2;]", "a=2"},
        {"IF s[1] = 97 THEN s := ' else ; [' ELSE a := 0", "s=' else ; ['"},
        {"c := 0; FOR a := 1 TO b DO [c := c + a; IF a = 3 THEN b := 4]", "b=4 c=10"},
        {"FOR a := 1 TO 3 DO FOR b := 1 TO 3 DO IF a*b = 4 THEN BREAK a", "a=2 b=2"},
        {"c := 0; FOR a := 1 TO 3 DO [FOR b := 1 TO 3 DO [IF b = 2 THEN CONTINUE a; c := c + 1]]", "a=4 b=2 c=3"},
        {"c := 0; FOR a := 1 TO 9 DO CASE a OF [2: CONTINUE; >=5: BREAK; <>4: c := c + a; ELSE c := c + 10]", "c=14"},
        {"CASE Mode OF [!Hand: a := 1; !Auto: CASE c OF [1: a := 1; 2: [EXIT]]]; a := 9", ""},
        {"CASE a OF [<=5: b := 1; 1+5: b := 2]; CASE a OF [ Five : c := 9 ]", "b=1 c=9"},
        {"a := 1 {one {two} ; 'three}; // four ' {\r\nb := 2; ; // the end", "a=1 b=2"},
        // Calls.
        {"a := Twice(b + Twice(1)) - 1; x := Half(a)", "a=17 x=8.5"},
        {"Swap(a, iv[ 2 ]); s := Join(s + '!', t)", "a=20 s='abc!xy' iv[2]=5"},
        {"q := Block(11) = Block(12); p := Block(1) <> Block(2)", "p=0 q=1"},
        {"a := 100 + Pulse(Twice(3), b)", "a=113 b=-7 Pulse.A=6 Pulse.B=-7 Pulse.Sum=13"},
    };
    TProgram program;
    for (const auto& c : cases) EXPECT_EQ(program.Run(c.Text), c.Changes) << c.Text;
}

TEST(Language, ExpressionsAndRelayListsYieldTheResult) {
    const struct {
        TSTType Kind;
        const char *Text, *Changes;
    } cases[] = {
        {stFloat, "x * 2 + a", "==8"},
        {stBoolean, "%1 > 3 AND p", "==1"},
        {stInt, "a MOD 3", "==2"},
        {stString, "s + 'ж'", "=='abcж'"},
        {stRelayList, "-p the first; *q; +/q; =bv[1]; !r;", "==1 bv[1]=1"},
        {stRelayList, "-p; *(-q; +(-p; */q;);); =n[2]; -q;", "n=65543"},
    };
    TProgram program;
    for (const auto& c : cases) EXPECT_EQ(program.Run(c.Text, c.Kind), c.Changes) << c.Text;
}

// The range is marked in the text: «x».
TEST(Language, AnErrorSaysWhatIsWrongAndWhere) {
    const struct {
        const char *Text, *Error;
    } cases[] = {
        {"a := 1; «b := bad + 1»; c := 2", "Имя параметра (bad) не найдено в списке параметров."},
        {"«a := -5»", "Такое целочисленное выражение (-5) недопустимо"},
        {"«a := 1 + (b + c) * 12x»", "Неверная запись целого числа (12x)"},
        {"«x := 2 * (y + bad)»", "Имя параметра (bad) не найдено в списке параметров."},
        {"«a := x»", "Параметр <x> должен быть типа Long, Int, Word или Byte"},
        {"«block := 1»", "Неверный тип переменной (block), которой присваивается значение"},
        {"«ro := 1»", "ro is read-only"},
        {"«%300 := 1»", "Номер параметра (%300) должен быть в диапазоне 0-255"},
        {"«%255 := 1»", "Слишком много параметров в калькуляторе. Разделите его на два"},
        {"«a b := 1»", "В имени параметра (a b) пробел не допустим."},
        {"«a := Ёж»",
         "Имя параметра (Ёж) должно начинаться с буквы или подчеркивания,\r\n"
         "в имени допустимы буквы, цифры, точки и подчеркивания, а не <Ё>."},
        {"«a := ov[1]»", "Имя массива (ov) является массивом неидексируемого типа"},
        {"«a := iv[1][2]»", "Имя массива (iv) не является массивом скалярных векторов."},
        {"«a := iv[bad]»", "Имя параметра (bad) не найдено в списке параметров."},
        {"«a := !Hand + Mode»", "Ошибка в <a>. Именованные значения могут быть только у типов Byte и Long"},
        {"IF «Half(bad) > 1.5» THEN a := 1", "Имя параметра (bad) не найдено в списке параметров."},
        {"IF p THEN [a := 1; IF «a +» THEN b := 2]", "Такое Boolean выражение (a+) недопустимо"},
        {"«IF a > 1 a := 2»", "Отсутствует THEN в (IF a > 1 a := 2)"},
        {"«IF p {why?} THEN»  ;", "Пустая ветка THEN"},
        {"FOR «x» := 1 TO 2 DO a := 1", "Управляющая переменная цикла (<x>) должна быть типа Int"},
        {"FOR a := 1 TO 2 DO FOR «a» := 1 TO 2 DO b := 1",
         "Управляющая переменная цикла (<a>) уже используется в объемлющем цикле"},
        {"FOR a := 1 TO 2 DO BREAK «b»",
         "Управляющая переменная <b> (использованная в Break) не используется в "
         "объемлющих циклах"},
        {"«CONTINUE»", "Continue вне цикла"},
        {"CASE a OF [«ELSE b := 1»]", "ELSE не может быть в первой ветке оператора CASE в (ELSE b := 1)"},
        {"CASE a OF [«1 + 2: b := 1»]", "Неверная запись целого числа (1 )"},
        {"a := 1; «b := 2 ]»; c := 3", "Лишняя завершающая квадратная скобка < b := 2 ]>"},
        {"a := 1; «[b := 2; c := 3»", "Отсутвует 1 завершаюшая(их) квадратная(ых) скобка(ок) <[b := 2; c := 3>"},
        {"«s := 'abc»", "Незакрытая строковая константа <'abc>"},
        {"«a := 1 }»", "Лишняя закрывающая фигурная скобка <a := 1 }>\r\nНеверная запись целого числа (1})"},
        {"«a := Twise(1)»", "Неизвестное имя ST-процедуры Twise"},
        // What is missing is named, and no field beside it that only one reading of the text calls wrong.
        {"«x := x * Sqr(y)»", "Неизвестное имя ST-процедуры Sqr"},
        {"«q := p AND x > bad»", "Имя параметра (bad) не найдено в списке параметров."},
        {"«q := x > p AND q»", "Параметр <p> должен быть типа Float, Long, Int, Word или Byte"},
        {"«q := p AND a»", "Параметр <a> должен быть типа Boolean"},
        {"«Twice(1)»", "Целое ST-функция Twice не может быть вызвана как процедура"},
        {"«a := Half(1)»", "ST-функция Half выдаёт вещественное значение, а требуется целое"},
        {"«Swap(a, b, c + 1)»", "Лишние параметры <c + 1> (должно быть 2 параметров) в вызове ST-процедуры Swap"},
        {"«Swap(a)»", "Отсутствует параметр 2 в ST-процедуре Swap"},
        {"«Swap(a, 5)»",
         "Ошибка в 2-ом параметре (5) в ST-процедуре Swap - Имя параметра (5) не найдено в списке "
         "параметров."},
        {"«Swap(n[1], a)»",
         "Ошибка в 1-ом параметре (n[1]) в ST-процедуре Swap - Имя массива (n) не является массивом с элементами "
         "целого типа"},
    };
    TProgram program;
    for (const auto& c : cases) {
        const QString text = QString::fromUtf8(c.Text);
        const int start = int(text.indexOf(u'«')) + 1, end = int(text.indexOf(u'»')) - 1;
        EXPECT_EQ(program.Run(QString(text).remove(u'«').remove(u'»').toUtf8()), c.Error) << c.Text;
        EXPECT_EQ(program.Comp.ErrStart, start) << c.Text;
        EXPECT_EQ(program.Comp.ErrEnd, end) << c.Text;
        EXPECT_EQ(program.Comp.Code.Pos(), 0);
    }
}

// Every term doubles the ways to read the sum, so the compiler must not try them all.
TEST(Language, AMisspeltNameInALongSumIsReportedAtOnce) {
    TProgram program;
    const QString terms = u" + a*2"_s.repeated(15);
    QElapsedTimer time;
    time.start();
    EXPECT_EQ(program.Run((u"q := 1"_s + terms + u" - bad"_s + terms + u" > x"_s).toUtf8()),
              "Имя параметра (bad) не найдено в списке параметров.");
    EXPECT_LT(time.elapsed(), 5000);
}

TEST(Language, AMisspeltNameAmongNamedValuesIsReportedAtOnce) {
    TProgram program;
    const QString terms = u" AND Mode = !Auto AND n <> !Hand"_s.repeated(100);
    const std::clock_t start = std::clock();
    EXPECT_EQ(program.Run((u"q := bad"_s + terms).toUtf8()), "Имя параметра (bad) не найдено в списке параметров.");
    EXPECT_LT(std::clock() - start, 20 * CLOCKS_PER_SEC);  // else it is hours
}

TEST(Language, AFloatExpressionMustFitTheEightRegisters) {
    TProgram program;
    const auto nested = [](int depth, const char* inner) {
        return "x := " + QByteArray("y+(").repeated(depth) + inner + QByteArray(")").repeated(depth);
    };
    const std::string refused = "Слишком сложное вещественное выражение";
    for (const char* inner : {"y*2", "Half(y)", "(y > 1 ? a : fv[1])"}) {  // each takes one register
        EXPECT_NE(program.Run(nested(7, inner)), refused) << inner;
        EXPECT_TRUE(program.Comp.Compiled) << inner;
        EXPECT_EQ(program.Run(nested(8, inner)), refused) << inner;
    }
}

TEST(Language, NestingBeyondReasonIsAnErrorAndNoCrash) {
    TProgram program;
    for (const auto& [open, close] : {std::pair(u"("_s, u")"_s), std::pair(u"iv["_s, u"]"_s)})
        EXPECT_EQ(program.Run((u"a := "_s + open.repeated(8000) + u'1' + close.repeated(8000)).toUtf8()),
                  "Слишком большая вложенность программы");
    EXPECT_EQ(program.Run(u"["_s.repeated(8000).toUtf8() + "a := 1" + u"]"_s.repeated(8000).toUtf8()),
              "Слишком большая вложенность программы");
}
