#include "frames/elements/equipment/belt_feeder.h"

#include <algorithm>

#include "base/arithmetic.h"
#include "frames/elements/equipment/optional_link.h"
#include "frames/kernel/block_facts.h"
#include "frames/kernel/text_line.h"

namespace {

enum TFeederPicture { fpTooLittle, fpEmergency, fpRunOff, fpStopped, fpRunning, fpHopper };
enum TFeederStatus { fsTooLittle = 1, fsRunOff = 2, fsRunning = 8, fsEmergency = 0x20 };
enum TEntryFlag { efEntered = 1, efBelow = 2, efAbove = 4 };  // what the block's Command is told of a set point

constexpr double leastGoodLoad = 45, mostGoodLoad = 60;  // per cent; both are outside
constexpr TDefaultImageList noFeederPictures{{}, {60, 60}, 0, u"Редактор изображений дозатора"};

QPixmap FeederPicture(int i, const QPainter& p) {
    return FindDefaultImageList(u"FeederDefPics")->Picture(i, p.device()->devicePixelRatioF());
}

void DrawInFont(QPainter& p, const TFont& font, const QRect& r, const QString& text, int moreFlags = KeepsDigits) {
    p.setPen(font.Color);
    DrawTextLine(p, font, r, r, Qt::AlignLeft | moreFlags, text);
}

}  // namespace

std::vector<int> TQvDrawBeltFeeder::Shown() const {
    std::vector<int> all{Status & fsRunning ? fpRunning : fpStopped};
    if (Status & fsTooLittle) all.push_back(fpTooLittle);
    if (Status & fsRunOff) all.push_back(fpRunOff);
    if (Status & fsEmergency) all.push_back(fpEmergency);
    all.push_back(fpHopper);
    return all;
}

void TQvDrawBeltFeeder::Paint(QPainter& p) {
    if (IsDesigning()) DrawDesignFrame(p, ClientRect());
    for (const int i : Shown()) p.drawPixmap(0, 0, FeederPicture(i, p));
    DrawTexts(p);
    if (ShowLoadPercent) DrawLoad(p);
}

void TQvDrawBeltFeeder::PaintBlank(QPainter& p) {
    QPixmap shape = FeederPicture(fpStopped, p);
    QPainter(&shape).drawPixmap(0, 0, FeederPicture(fpHopper, p));
    DrawSilhouette(p, shape, {QPoint(), shape.deviceIndependentSize().toSize()});
    DrawTexts(p);
}

void TQvDrawBeltFeeder::DrawTexts(QPainter& p) const {
    constexpr int strip = 15;
    DrawInFont(p, CommentFont, {0, 2, Width, strip}, Comment, 0);
    DrawInFont(p, ValueFont, {3, Height - EditHeight - strip + 1, Width - 3, strip},
               Output ? FormatFloat(u"0.00", *Output, ScreenLocale) : NoValueText);
}

void TQvDrawBeltFeeder::DrawLoad(QPainter& p) const {
    constexpr int textWidth = 60, textTop = 20, barTop = 50, barHeight = 12;
    if (Load && *Load > 0) {
        const bool isGood = *Load > leastGoodLoad && *Load < mostGoodLoad;
        p.fillRect(0, barTop, Round<int>(Width * std::min(*Load, 100.0) / 100), barHeight, isGood ? clBlue : clRed);
    }
    DrawInFont(p, ValueFont, {Width - textWidth, textTop, textWidth, barTop - textTop},
               u"F= "_s + (Load ? FormatFloat(u"0.0", *Load, ScreenLocale) + u'%' : NoValueText));
    p.setPen(Qt::black);
    p.setBrush(Qt::NoBrush);
    p.drawRect(0, barTop - 2, Width - 2, barHeight + 3);
}

TDataBeltFeeder::TDataBeltFeeder() {
    edit->Suffix = u" %"_s;
    edit->BorderStyle = bsNone;
    edit->TakesAnyKey = false;
    edit->Fill = [this](TPlantOrder& order, const TSetPoint& entry) {
        const int flags = efEntered | (entry.IsBelow ? efBelow : 0) | (entry.IsAbove ? efAbove : 0);
        order.Set(FbName.Field(u"EdVal"), entry.Value).Set(FbName.Field(u"Command"), flags);
    };
}

void TDataBeltFeeder::ForgetValues() {
    TWithSetPoint::ForgetValues();
    Comment.clear();
}

void TDataBeltFeeder::Bind() {
    edit->ValueFormat = ValueFormat;
    TWithSetPoint::Bind();
    if (IsUnbound()) return;
    const std::optional<TBlockFacts> block = BlockFacts(FbName.Name);
    Comment = block && !block->Comment.trimmed().isEmpty() ? block->Comment : FbName.Name.section(u'.', -1);
}

std::vector<TLink> TDataBeltFeeder::Links() {
    return {TLink(FbName.Field(u"St"), &Status).Needed(), OptionalLink(FbName.Field(u"LoadPercent"), Load),
            OptionalLink(FbName.Field(u"FB"), Output)};
}

TMenuRows TDataBeltFeeder::MenuRows() {
    TMenuRow detail = DetailRow(FbName.Name, ForceShowDetail);
    detail.Enabled &= IsConnected();
    return {detail, DetailFrameRow(*this)};
}

void TDataBeltFeeder::PlaceEdit() {
    // The designer shows invisible controls too, and this one would cover the belt of a low element.
    edit->SetBounds({0, Height - EditHeight, Width, ShowPercentEdit ? EditHeight : 0});
    edit->Visible = ShowPercentEdit;
}

QWidget* TDataBeltFeeder::MakeWidget(QWidget* parent) {
    QWidget* canvas = TWithSetPoint::MakeWidget(parent);
    edit->SetDesigning(IsDesigning());
    ShowEdit();
    edit->Open(canvas);
    return canvas;
}

void TDataBeltFeeder::SetValueFormat(const TFloatFormat& format) {
    format.Check(0, u"'%s' is not valid format value");
    ValueFormat = format;
}

TQvDrawFeeder::TQvDrawFeeder() : TProtoMnemoElem(noFeederPictures) {}

const TClassInfo TQvDrawBeltFeeder::Info =
    Published<TQvDrawBeltFeeder>("TQvDrawBeltFeeder", TWindowElem::Info,
                                 {
                                     P<&TQvDrawBeltFeeder::ValueFont>("ValueFont"),
                                     P<&TQvDrawBeltFeeder::CommentFont>("CommentFont"),
                                 });

const TClassInfo TDataBeltFeeder::Info =
    Published<TDataBeltFeeder>("TDataBeltFeeder", TQvDrawBeltFeeder::Info,
                               {
                                   P<&TDataBeltFeeder::FbName>("FbName"),
                                   P<&TDataBeltFeeder::ValueFormat, &TDataBeltFeeder::SetValueFormat>("ValueFormat"),
                                   P<&TDataBeltFeeder::DetailFramePath>("DetailFramePath"),
                                   P<&TDataBeltFeeder::ForceShowDetail>("ForceShowDetail"),
                                   P<&TDataBeltFeeder::ShowLoadPercent>("ShowLoadPercent").Always(),
                                   P<&TDataBeltFeeder::ShowPercentEdit>("ShowPercentEdit").Always(),
                               });

const TClassInfo TQvDrawFeeder::Info = Published<TQvDrawFeeder>("TQvDrawFeeder", TProtoMnemoElem::Info, {});
