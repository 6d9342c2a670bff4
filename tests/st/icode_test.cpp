#include "st/icode.h"

#include <gtest/gtest.h>

#include "base/text.h"

TEST(ICode, IsWrittenCutLandedAndReadBack) {
    TICode code;
    code.Op(icLoadBool, 1);
    const int jump = code.Jump(icJumpIfFalse);
    code.LongConst(-5);
    const int attempt = code.Pos();
    code.StrConst("nothing");
    code.Cut(attempt);
    code.Op(icDrop, 1, 0);
    code.Op(icLabel);
    EXPECT_TRUE(code.Land(jump));
    EXPECT_TRUE(code.JumpBack(0));
    code.Op(icEnd);
    EXPECT_EQ(code.Bytes().toHex(' '), "01 01 1c 09 00 4a fb ff ff ff 4f 01 00 21 1e 11 00 00");
    EXPECT_EQ(ICodeText(code.Bytes()),
              u"icLoadBool 1\nicJumpIfFalse 9\nicLoadLongConst -5\nicDrop 1 0\nicLabel\nicJumpBack 17\nicEnd\n"_s);
}
