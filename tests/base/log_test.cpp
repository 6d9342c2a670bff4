#include "base/log.h"

#include <gtest/gtest.h>

#include "base/errors.h"
#include "base/text.h"
#include "support/scene.h"

namespace {

TEST(Log, MutedMessagesAreDroppedUnlessShownUnmuted) {
    const TCollectedMessages messages;
    {
        const TMutedMessages muted;
        ShowMessageUnmuted(u"first"_s);
        ShowEngineMessage(u"dropped"_s);
    }
    ShowEngineMessage(u"second"_s);
    EXPECT_EQ(messages.Texts.join(u' '), u"first second"_s);
}

TEST(Log, AnErrorThatNobodyCollectsIsPrintedOnce) {
    testing::internal::CaptureStderr();
    ShowError(u"lost"_s);
    ShowEngineMessage(u"told"_s);
    EXPECT_EQ(testing::internal::GetCapturedStderr(), "lost\ntold\n");
}

TEST(Log, FailedOperationsAreLoggedOnceAndEndSilently) {
    QStringList lines;
    const TLogScope log([&](const QString& text, quint8 level) { lines += text + u' ' + QString::number(level); });
    const auto inner = [] {
        try {
            throw EConvertError(u"нет числа"_s);
        } catch (...) {
            LogExceptionAndAbort(u"TTrend.Load"_s);
        }
    };
    const auto outer = [&] {
        try {
            inner();
        } catch (...) {
            LogExceptionAndAbort(u"TTrend.Open"_s);
        }
    };
    EXPECT_THROW(outer(), EAbort);
    EXPECT_EQ(lines, QStringList{u"TTrend.Load - нет числа 4"_s});
}

}  // namespace
