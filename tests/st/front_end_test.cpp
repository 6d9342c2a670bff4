#include <gtest/gtest.h>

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
