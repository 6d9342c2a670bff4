// What holds for the form of every type, those that are added later included.
#include <QPlainTextEdit>
#include <QScreen>
#include <QScrollArea>

#include "base/log.h"
#include "blocks/drives/control_unit.h"
#include "engine/catalogue.h"
#include "engine/field_vector.h"
#include "engine/naming.h"
#include "forms/support.h"
#include "st/calc.h"
#include "support/every_type.h"

namespace {

// Every float gets more digits than any form shows, and a motor a grafted tuning and a constant in the place of an
// input.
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
    const int runs = motor->FieldNumberByName(u"SSF"), ready = dynamic_cast<TUlu&>(*motor).ReadyRef();
    dynamic_cast<TFBVect&>(*filter).AddElement(*motor, runs);
    motor->Refs[size_t(ready - 1)] = motor->AddrAs({}, runs);
    motor->SetRefTrustMode(ready, tmTrue);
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
        // The title, the tabs and the buttons around it take 126 lines in a wide font.
        EXPECT_TRUE(needed.width() <= 1320 && needed.height() <= 640)
            << "too large for a screen of 1366 by 768: " << stand.Tabs().tabText(i).toStdString();
        const QSize room = stand.Form->screen()->availableSize() - QSize(20, 50);
        EXPECT_TRUE(stand.Form->width() >= std::min(needed.width(), room.width()) &&
                    stand.Form->height() >= std::min(needed.height(), room.height()))
            << "the window opens too small for " << stand.Tabs().tabText(i).toStdString();
        ReadEveryCell(*stand.Tabs().currentWidget());
    }
}

// All that can be read on the page.
QStringList TextsOf(const QWidget& page) {
    QStringList texts;
    const auto add = [&](const auto& widgets, auto textOf) {
        for (const auto* w : widgets)
            if (w->isVisibleTo(&page)) texts << textOf(*w);
    };
    add(page.findChildren<QLabel*>(), [](const QLabel& w) { return w.text(); });
    add(page.findChildren<QLineEdit*>(), [](const QLineEdit& w) { return w.text(); });
    add(page.findChildren<QComboBox*>(), [](const QComboBox& w) { return w.currentText(); });
    add(page.findChildren<QPlainTextEdit*>(), [](const QPlainTextEdit& w) { return w.toPlainText(); });
    add(page.findChildren<QCheckBox*>(), [](const QCheckBox& w) { return w.text() + QString::number(w.checkState()); });
    for (const TTabListGrid* grid : page.findChildren<TTabListGrid*>())
        for (const TColumnData* column : grid->ShownColumns())
            for (const int item : grid->Items.VisibleItems()) texts << column->GetDisplayText(item, {});
    return texts;
}

// In this program's memory every field that the plant has not told gets another value, and constants change places, of
// which no server tells. Two fields may not: they only say how others are written.
void ChangeWhatIsNotKnown(TProject& project) {
    project.ForEachFB([](TFB& fb) {
        for (int ref = 1; ref <= std::min(fb.RefCount(), 16); ++ref)
            if (const int mode = fb.RefTrustMode(ref); mode == tmFalse || mode == tmTrue)
                fb.SetRefTrustMode(ref, mode == tmTrue ? tmFalse : tmTrue);
        for (int n = 1; n <= fb.OwnFieldCount; ++n) {
            TFieldValue value = fb.FieldValue(n);
            if (value.Kind == fdtUnknown || value.Kind == fdtStr || fb.KnowsField(n)) continue;
            if (fb.FieldName(n) == u"TOL" || fb.FieldName(n) == u"FBMode") continue;
            value.Raw ^= value.Kind == fdtFloat ? 1u << 23 : 1u;
            value.Write(fb.FieldAddr(n));
        }
    });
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

// A master may tell only some of its values.
TEST(EveryForm, ShowsAWorkstationOnlyWhatThePlantHasTold) {
    const TLogScope quietLog([](const QString&, quint8) {});
    const TMutedMessages quiet;
    TFormStand stand(nrClient, ImageOfEverything(), u"Motor.QXP"_s);
    stand.SetLevel(smSimulate);
    const auto locked = stand.Access->Lock();  // nothing new comes meanwhile
    std::vector<TFB*> blocks;
    stand.Project().ForEachFB([&](TFB& fb) { blocks.push_back(&fb); });
    for (const int told : {0, 1}) {
        stand.Project().FieldHasCome = [told](const TFB&, int n) { return n % 2 == told; };
        for (TFB* fb : blocks) {
            SCOPED_TRACE(FBTypeText(fb->Key()).toStdString());
            stand.Form = CreateDetailForm(stand.Access, *fb);
            for (int i = 0; stand.Form && i < stand.Tabs().count(); ++i) {
                if (!stand.Tabs().isTabVisible(i)) continue;
                stand.Tabs().setCurrentIndex(i);
                stand.Form->Tick();
                const QStringList before = TextsOf(*stand.Tabs().currentWidget());
                ChangeWhatIsNotKnown(stand.Project());
                stand.Form->Tick();
                EXPECT_EQ(TextsOf(*stand.Tabs().currentWidget()).join(u'|'), before.join(u'|'));
            }
            stand.Form.reset();
        }
        ChangeWhatIsNotKnown(stand.Project());  // so that alarms stand when they are known
    }
}
