// The lists of the laboratory at their limits, and the stored forms of cut-offs and messages.
#include <gtest/gtest.h>

#include "blocks/cement/laboratory/analysis_history.h"
#include "blocks/cement/laboratory/dose_history.h"
#include "blocks/cement/laboratory/spectrometer.h"
#include "blocks/cement/laboratory/time_cut_offs.h"
#include "blocks/cement/messages.h"
#include "support/hex.h"

namespace {

template <class T>
struct TLoneBlock : std::unique_ptr<T> {
    TLoneBlock() : std::unique_ptr<T>(new T) { (*this)->Construct(nullptr, {}, T::StaticInfo()); }
    QString Text(QStringView field) const { return (*this)->FieldValueText((*this)->FieldNumberByName(field)); }
};

TEST(Histories, DosesDropTheOldest) {
    TLoneBlock<TDosesHistory> doses;
    doses->DTFormat = u"hh:nn"_s;
    for (int n = 1; n <= 21; ++n) doses->AddDose(0.5, float(n), 1);
    EXPECT_EQ(doses->Length, 20);
    EXPECT_EQ(doses.Text(u"Time0"), u"12:00");
    EXPECT_EQ(doses.Text(u"MassVal19"), u"2");
    EXPECT_EQ(doses->DeleteDose().Mass, 21);
    EXPECT_EQ(doses.Text(u"MassVal18"), u"2");
    EXPECT_EQ(doses.Text(u"MassVal19"), u"0");
}

TEST(Histories, AnalysesDropTheOldest) {
    TLoneBlock<TFbAnalysManager> history;
    for (int n = 1; n <= 31; ++n) history->AddAnalysis(7, 2, 0.5, float(n));
    EXPECT_EQ(history.Text(u"Mass0"), u"31");
    EXPECT_EQ(history.Text(u"Mass29"), u"2");
    EXPECT_EQ(history.Text(u"TypeKind0"), u"1");
    EXPECT_EQ(history.Text(u"MillSilo0"), u"131079");
    EXPECT_EQ(history.Text(u"DTHiGH0"), u"1071644672");
    history->CHID = 65534;
    history->Clear();
    EXPECT_EQ(history->CHID, 0);
    EXPECT_EQ(history.Text(u"Percent0"), u"-3");
}

TEST(Histories, ResultsDropTheOldest) {
    TLabXResList results;
    for (int n = 1; n <= 101; ++n) results.Add({{}, {}, n}, 0);
    EXPECT_EQ(results.Entries().front().Result.Index, 2);
}

TEST(CutOffs, AreStoredSortedAndOnlyAsTimesOfDay) {
    TTimeCutOffs list;
    EXPECT_TRUE(list.Add(true, 0.75) && list.Add(true, 0.25) && list.Add(true, TTimeCutOffs::Undefined));
    EXPECT_FALSE(list.Add(true, 0.25));
    EXPECT_EQ(list.NextTime(10.75), 11.25);
    TByteWriter saved;
    list.Save(saved);
    EXPECT_EQ(saved.Data(), Hex("02000000000000000000d03f000000000000e83f"));

    for (const char* damaged : {"01000000000000000000f03f", "01000000000000000000f87f", "ffffffff"}) {
        const QByteArray bytes = Hex(damaged);
        TByteReader block(bytes);
        EXPECT_THROW(list.Load(block), EError) << damaged;
        EXPECT_EQ(list.Count(), 2);
    }
}

TEST(Messages, AreStoredWithoutTheirCount) {
    TLoneBlock<TFbMessages> messages;
    messages->Define(u"message"_s, u"4 reset Я"_s);
    messages->SetNRefs(2);
    TByteWriter saved;
    messages->SaveExtra(saved, 0);
    EXPECT_EQ(saved.Data(), Hex("01000100df040100000000"));
    EXPECT_FALSE(messages->MessageInfo(3));
}

}  // namespace
