#include "frames/elements/pictures/animate.h"

#include "base/log.h"
#include "frames/window/frame_files.h"

void TAnimate::OpenClip() {
    clip.reset();
    problem.clear();
    played = 0;
    if (FileName.trimmed().isEmpty()) {
        if (CommonAVI != aviNone) problem = u"Встроенных клипов нет: нужен файл AVI"_s;
    } else if (const QString path = FindFrameFile(FileName); path.isEmpty()) {
        problem = Format(u"Файл %s не найден", QString(FileName));
    } else {
        try {
            clip = LoadAviClip(path);
        } catch (const EError& e) {
            problem = e.Message;
        }
    }
    if (!problem.isEmpty()) LogOnce(problem, Format(u"%s: %s", Name, problem), llError);
}

// The designer keeps the size of the file, or a frame would be another one after it was opened.
void TAnimate::Loaded() {
    OpenClip();
    if (!IsDesigning()) FitClip();
}

void TAnimate::FileNameSet() {
    if (IsReading()) return;
    OpenClip();
    FitClip();
}

void TAnimate::FitClip() {
    if (AutoSize && clip && !IsReading() && Align == alNone) SetBounds({QPoint(Left, Top), clip->Pictures[0].size()});
}

void TAnimate::CheckDesign(QStringList& problems) {
    if (!problem.isEmpty()) problems << problem;
}

// ── Playing ─────────────────────────────────────────────────────────────────────────────────────────────────────────

std::pair<int, int> TAnimate::PlayedRange() const {
    const int all = int(clip->Pictures.size());
    const int first = std::clamp<int>(StartFrame, 1, all),
              last = StopFrame > 0 ? std::clamp<int>(StopFrame, first, all) : all;
    return {first - 1, last - first + 1};
}

bool TAnimate::IsOver() const {
    return Repetitions > 0 && played + 1 >= qint64(Repetitions) * PlayedRange().second;
}

QWidget* TAnimate::MakeWidget(QWidget* parent) {
    QWidget* canvas = TWindowElem::MakeWidget(parent);
    pace = new QTimer(canvas);
    pace->callOnTimeout([this] { ShowNext(); });
    return canvas;
}

void TAnimate::ShowState() {
    TWindowElem::ShowState();
    Widget()->setAttribute(Qt::WA_OpaquePaintEvent, IsOpaque());
    const bool isPlaying = clip && Active && !IsDesigning() && !IsBlank();
    if (!isPlaying) played = 0;
    if (!isPlaying || IsOver())
        pace->stop();
    else if (!pace->isActive())
        pace->start(clip->Interval);
}

void TAnimate::ShowNext() {
    ++played;
    if (IsOver()) pace->stop();
    Widget()->update();
}

// ── Painting ────────────────────────────────────────────────────────────────────────────────────────────────────────

QImage TAnimate::Shown() const {
    const auto [first, count] = PlayedRange();
    const QImage& picture = clip->Pictures[size_t(first + played % count)];
    if (!Transparent) return picture;
    const QRgb background = clip->Pictures[0].pixel(0, 0);
    QImage cut = picture.convertToFormat(QImage::Format_ARGB32_Premultiplied);
    auto* pixels = reinterpret_cast<QRgb*>(cut.bits());
    std::replace(pixels, pixels + cut.width() * cut.height(), background, QRgb(0));
    return cut;
}

QRect TAnimate::PlaceOf(const QImage& picture) const {
    QRect place = picture.rect();
    if (Center) place.moveTo((Width - picture.width()) / 2, (Height - picture.height()) / 2);
    return place;
}

// A clip that cannot be played must not look like a drive that stands.
void TAnimate::Paint(QPainter& p) {
    if (clip) {
        const QImage picture = Shown();
        p.drawImage(PlaceOf(picture), picture);
    } else if (!problem.isEmpty()) {
        TWindowElem::PaintBlank(p);
    }
    if (IsDesigning()) DrawDesignFrame(p, ClientRect());
}

void TAnimate::PaintBlank(QPainter& p) {
    if (!clip) return TWindowElem::PaintBlank(p);
    const QImage picture = Shown().convertToFormat(QImage::Format_ARGB32_Premultiplied);
    DrawSilhouette(p, QPixmap::fromImage(picture), PlaceOf(picture));
}

void TDataAnimate::ForgetValues() {
    TBound::ForgetValues();
    if (HideIfNotActive && !FbName.IsEmpty() && !IsDesigning()) SetVisible(true);  // hidden, it would say "stands"
}

const TClassInfo TAnimate::Info = Published<TAnimate>("TAnimate", TWindowElem::Info,
                                                      {
                                                          P<&TAnimate::Active>("Active"),
                                                          P<&TAnimate::AutoSize, &TAnimate::FitClip>("AutoSize"),
                                                          P<&TAnimate::Center>("Center"),
                                                          P<&TAnimate::CommonAVI>("CommonAVI"),
                                                          P<&TAnimate::FileName, &TAnimate::FileNameSet>("FileName"),
                                                          P<&TAnimate::Repetitions>("Repetitions"),
                                                          P<&TAnimate::StartFrame>("StartFrame"),
                                                          P<&TAnimate::StopFrame>("StopFrame"),
                                                          P<&TAnimate::Timers>("Timers"),
                                                          P<&TAnimate::Transparent>("Transparent"),
                                                      });
const TClassInfo TDataAnimate::Info =
    Published<TDataAnimate>("TDataAnimate", TAnimate::Info,
                            {
                                P<&TDataAnimate::FbName>("FbName"),
                                P<&TDataAnimate::HideIfNotActive>("HideIfNotActive").Always(),
                            });
