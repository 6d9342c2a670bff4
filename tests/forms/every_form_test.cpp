// What holds for the form of every type, those that are added later included.
#include <QScreen>
#include <QScrollArea>

#include "base/log.h"
#include "engine/catalogue.h"
#include "engine/field_vector.h"
#include "engine/naming.h"
#include "forms/support.h"
#include "st/calc.h"
#include "support/every_type.h"

namespace {

// Every float gets more digits than any form shows, and a motor a grafted tuning.
QByteArray ImageOfEverything() {
    RegisterBlocks();
    TProject project;
    const TProjectScope bound(&project);
    BuildEverything(project);
    TFB *motor = nullptr, *filter = nullptr;
    project.ForEachFB([&](TFB& fb) {
        for (int n = 1; n <= fb.FieldCount(); ++n)
            if (fb.FieldStorageKind(n) == fdtFloat && IsEditableAccess(fb.FieldDataType(n)) && fb.FieldAddr(n))
                *static_cast<float*>(fb.FieldAddr(n)) += 0.123456f;
        if (fb.Key() == FindFBRegistrationByName(u"PMotor")->Key) motor = &fb;
        if (fb.Key() == FindFBRegistrationByName(u"PFltr")->Key) filter = &fb;
        // Its own program names a link, and a form rightly refuses one that does not compile.
        if (fb.Key() == FindFBRegistrationByName(u"PASCV")->Key) fb.GetCalc()->Text.clear();
    });
    dynamic_cast<TFBVect&>(*filter).AddElement(*motor, motor->FieldNumberByName(u"SSF"));
    return project.Save();
}

std::vector<TFieldValue> ValuesOf(const TFB& fb) {
    std::vector<TFieldValue> values;
    for (int n = 1; n <= fb.FieldCount(); ++n) values.push_back(fb.FieldValue(n));
    return values;
}

void ReadEveryCell(const QWidget& window) {
    for (TTabListGrid* grid : window.findChildren<TTabListGrid*>())
        for (const TColumnData* column : grid->ShownColumns())
            for (const int item : grid->Items.VisibleItems())
                EXPECT_NE(column->GetDisplayText(item, {}), u"<Exception>"_s);
}

void ShowEveryPage(TFormStand& stand) {
    for (int i = 0; i < stand.Tabs().count(); ++i) {
        if (!stand.Tabs().isTabVisible(i)) continue;
        stand.Tabs().setCurrentIndex(i);
        EXPECT_NO_THROW(stand.Form->Tick());
        const QSize needed = static_cast<QScrollArea*>(stand.Tabs().currentWidget())->widget()->minimumSizeHint();
        EXPECT_TRUE(needed.width() <= 1320 && needed.height() <= 620)
            << "too large for a screen of 1366 by 768: " << stand.Tabs().tabText(i).toStdString();
        const QSize room = stand.Form->screen()->availableSize() - QSize(20, 50);
        EXPECT_TRUE(stand.Form->width() >= std::min(needed.width(), room.width()) &&
                    stand.Form->height() >= std::min(needed.height(), room.height()))
            << "the window opens too small for " << stand.Tabs().tabText(i).toStdString();
        ReadEveryCell(*stand.Tabs().currentWidget());
    }
}

class EveryForm : public testing::TestWithParam<TNodeRole> {};

}  // namespace

TEST_P(EveryForm, OpensAndAnApplyWithoutAnEditDoesNothing) {
    const TLogScope quietLog([](const QString&, quint8) {});
    const TMutedMessages quiet;  // blocks without references complain when they start
    TFormStand stand(GetParam(), ImageOfEverything(), u"Motor.QXP"_s);
    stand.SetLevel(smSimulate);  // the level with the most pages
    TFindingsCloser findings;    // an analog point is checked at its apply
    std::vector<TFB*> blocks;
    stand.Project().ForEachFB([&](TFB& fb) { blocks.push_back(&fb); });
    const QByteArray image = stand.Cache ? QByteArray() : stand.Project().Save();
    for (TFB* fb : blocks) {
        SCOPED_TRACE(FBTypeText(fb->Key()).toStdString());
        const std::vector<TFieldValue> before = stand.Cache ? std::vector<TFieldValue>() : ValuesOf(*fb);
        // A halted runner lets the form of a simulated actuator serve it.
        if (GetParam() == nrRunner) stand.Project().OnlineMode = FBPropsForm(*fb) == u"TIvcImitProps";
        stand.Form = CreateDetailForm(stand.Access, *fb);
        if (!stand.Form) {
            if (const auto dialog = CreateDetailDialog(stand.Access, *fb)) ReadEveryCell(*dialog);
            continue;
        }
        ShowEveryPage(stand);
        stand.Form->ApplyClick();
        // With nothing to send, the cache answers by the very next event; a write needs a round through the server.
        QCoreApplication::sendPostedEvents(nullptr, QEvent::MetaCall);
        EXPECT_FALSE(stand.Form->IsWaiting());
        stand.Form.reset();
        if (!stand.Cache) {
            EXPECT_TRUE(ValuesOf(*fb) == before);
        }
        EXPECT_EQ(stand.TakeTold(), QString());
    }
    EXPECT_FALSE(stand.Access->IsLost());
    EXPECT_TRUE(stand.Cache || stand.Project().Save() == image);
}

INSTANTIATE_TEST_SUITE_P(AtRole, EveryForm, testing::Values(nrRunner, nrServer, nrClient));
