// A whole plug-in for the designer: one element, a dial that shows an analog point.
//
// The designer finds it in the folder "Plugins" of the data. The workstation loads no plug-ins: for it the same file is
// linked beside the programs, where it is a package.
#include <algorithm>

#include "frames/kernel/element.h"
#include "frames/kernel/registry.h"

namespace {

class TDataDial : public TBound<TGraphicElem> {
public:
    static const TClassInfo Info;
    TDataDial() { Width = Height = 80; }

    TFbName FbName;
    TColor NeedleColor = clRed;

    void Paint(QPainter& p) override {
        constexpr double sweep = 270, size = 100;
        constexpr int steps = 10;
        p.setRenderHint(QPainter::Antialiasing);
        p.translate(Width / 2.0, Height / 2.0);
        p.scale(std::min(Width, Height) / size, std::min(Width, Height) / size);
        p.setPen(QPen(Font.Color.Q(), 2));
        p.setBrush(clWindow.Q());
        p.drawEllipse(QPointF(), 48, 48);
        const auto ray = [&](double part, double from, double to) {
            p.drawLine(QTransform().rotate(sweep * (part - 0.5)).map(QLineF(0, -from, 0, -to)));
        };
        for (int i = 0; i <= steps; ++i) ray(double(i) / steps, 38, 44);
        p.setPen(QPen(NeedleColor.Q(), 4, Qt::SolidLine, Qt::RoundCap));
        ray(max > min ? std::clamp((value - min) / (max - min), 0.0, 1.0) : 0, -6, 36);
    }

protected:
    std::vector<TLink> Links() override {
        return {TLink(FbName.Field(u"XT"), &value).Needed(),
                {FbName.Field(u"XBmin"), &min},
                {FbName.Field(u"XBmax"), &max}};
    }

private:
    double value = 30, min = 0, max = 100;
};

const TClassInfo TDataDial::Info = Published<TDataDial>(
    "TDataDial", TGraphicElem::Info, {P<&TDataDial::FbName>("FbName"), P<&TDataDial::NeedleColor>("NeedleColor")});

TClassRow DialRow() {
    return {TDataDial::Info, u"Примеры", u"Стрелочный прибор"};
}

}  // namespace

// ── As a plug-in of the designer ────────────────────────────────────────────────────────────────────────────────────

extern "C" void GEN_AUTOEXEC(TClasses& palette) {
    palette.push_back(DialRow());
}

// The place to give back what GEN_AUTOEXEC has taken; the designer unregisters the classes itself.
extern "C" void GEN_UNLOADPLUGIN() {}

extern "C" const char* GETDESCRIPTION() {
    return "Пример подключаемого модуля: стрелочный прибор для аналоговой точки.";
}

// ── As a package of both programs ───────────────────────────────────────────────────────────────────────────────────

extern "C" void InitPackage() {
    RegisterClass(DialRow());
}
