#include "base/arithmetic.h"

#include <gtest/gtest.h>

TEST(Arithmetic, RefusesWhatItsPlaceCannotHold) {
    EXPECT_EQ(Narrow<quint16>(65535), 65535);
    EXPECT_THROW(Narrow<quint16>(-1), ERangeError);
    EXPECT_THROW(Narrow<qint32>(qint64(INT32_MAX) + 1), ERangeError);
    EXPECT_THROW(Narrow<float>(1e39), ERangeError);

    EXPECT_EQ(Round<int>(2.5), 2);
    EXPECT_EQ(Round<int>(3.5), 4);
    EXPECT_THROW(Round<quint8>(255.5), ERangeError);
    EXPECT_THROW(Round<qint64>(std::nan("")), ERangeError);

    EXPECT_EQ(IDiv(-7, 2), -3);
    EXPECT_THROW(IDiv(1, 0), EZeroDivide);
    EXPECT_THROW(IDiv(INT64_MIN, -1), ERangeError);
    EXPECT_THROW(FDiv(1, 0), EZeroDivide);
    EXPECT_THROW(FDiv(1e300, 1e-300), ERangeError);
}
