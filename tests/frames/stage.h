// A plant of a few values and a place to look at elements: what element tests stand on.
//
//     TFakePlant plant;                                       // the data source for the life of the test
//     plant.Set(u"K1.Mill.Level.XT"_s, 25);
//     auto frame = ReadFrame("object TForm_TechKadr object Bar: TDataBarGraph FbName = 'K1.Mill.Level' end end");
//     plant.Set(u"K1.Mill.Level.XT"_s, 80);
//     RefreshAll(*frame);
//     EXPECT_EQ(Picture(Elem<TControl>(*frame, u"Bar")).pixelColor(3, 3), QColor(Qt::red));
#pragma once

#include <map>

#include <QCoreApplication>
#include <QImage>
#include <QMouseEvent>

#include "base/log.h"
#include "frames/kernel/element.h"
#include "frames/kernel/forms.h"
#include "frames/kernel/frame.h"
#include "frames/kernel/streaming.h"

class TFakePlant : public TDataSource {
public:
    struct TBlock {
        QString Name;
        QStringList Fields = {}, Commands = {};
        QString Unit = {};
        TFBKey Type = {};
    };

    bool Connected = true, Simulation = false, Loaded = true, Confirms = true;
    bool HasTold = true;           // its values, in this connection
    std::map<int, TBlock> Blocks;  // by number
    QStringList Writes;            // "K1.Mill.M1.Command = 2"; one that travels with the next ends with "…"
    QStringList ReadOnly, Untold;  // paths
    QStringList Log;
    QStringList Details;  // property forms that were asked for

    void Set(const QString& path, double v, TStorage kind = fdtFloat) { Put(path, TFieldValue::Of(kind, v)); }
    void Set(const QString& path, const QString& v) { Put(path, TFieldValue::Of(v)); }

    // The link goes or comes, and the frame is told as its window would tell it.
    void Connect(TComponent& frame, bool on) {
        Connected = on;
        NotifyTags(on);
        (on ? BindAll : UnbindAll)(frame);
    }

    bool IsConnected() const override { return Connected; }
    bool IsSimulation() const override { return Simulation; }
    int Find(QStringView path) const override {
        for (size_t i = 0; i < tags.size(); ++i)
            if (SameText(tags[i].Path, path)) return int(i);
        return -1;
    }
    TStorage Kind(int tag) const override { return Tag(tag).Value.Kind; }
    quint32 Version(int tag) const override {
        return HasTold && !Untold.contains(Tag(tag).Path) ? Tag(tag).Version : 0;
    }
    TFieldValue Value(int tag) const override { return Version(tag) ? Tag(tag).Value : TFieldValue(); }
    bool IsWritable(int tag) const override { return !ReadOnly.contains(Tag(tag).Path); }

    bool HasProject() const override { return Loaded; }
    int FbNumber(QStringView name) const override {
        for (const auto& [number, block] : Blocks)
            if (SameText(block.Name, name)) return number;
        return 0;
    }
    QString FbName(int number) const override { return Block(number).Name; }
    TFBKey FbType(int number) const override { return Block(number).Type; }
    QString FieldName(int number, QStringView field) const override {
        for (const QString& f : Block(number).Fields)
            if (SameText(f, field)) return f;
        return {};
    }
    QStringList Commands(int number) const override { return Block(number).Commands; }
    QString Unit(int number) const override { return Block(number).Unit; }
    void ShowDetail(QStringView fbName) override { Details << fbName.toString(); }

private:
    void Write(std::span<const TTagWrite> values, std::function<void()> confirmed) override {
        for (const TTagWrite& v : values)
            Writes << Tag(v.Tag).Path + u" = "_s + v.Value.ToText() + (&v == &values.back() ? u""_s : u" …"_s);
        if (confirmed && Confirms) confirmed();
    }

    struct TTag {
        QString Path;
        TFieldValue Value;
        quint32 Version = 1;
    };
    const TTag& Tag(int n) const { return tags.at(size_t(n)); }
    TBlock Block(int number) const {
        const auto it = Blocks.find(number);
        return it == Blocks.end() ? TBlock() : it->second;
    }
    void Put(const QString& path, const TFieldValue& v) {
        if (const int old = TFakePlant::Find(path); old >= 0) {
            tags[size_t(old)].Value = v;
            ++tags[size_t(old)].Version;
        } else {
            tags.push_back({path, v});
        }
    }

    std::vector<TTag> tags;
    TDataSourceScope scope{this};
    TLogScope log{[this](const QString& line, quint8) { Log << line; }};
};

// Reads a frame as runner does, and binds it.
inline std::unique_ptr<TFrame> ReadFrame(const QByteArray& text, const TReading& how = {}) {
    auto frame = New<TFrame>();
    ReadTree(*frame, ReadTextForm(text), how);
    BindAll(*frame);
    return frame;
}

template <class T>
T& Elem(TComponent& frame, QStringView name) {
    T* found = As<T>(frame.Find(name));
    Assert(found, name.toString());
    return *found;
}

inline QImage Picture(TControl& c) {
    if (auto* w = As<TWindowElem>(&c)) {
        w->Open(nullptr);
        const QImage image = w->Widget()->grab().toImage();
        w->Close();
        return image;
    }
    QImage image(c.Width, c.Height, QImage::Format_RGB32);
    image.fill(Qt::white);
    QPainter p(&image);
    p.setFont(c.Font.Q());
    p.setPen(c.Font.Color);
    c.Draw(p);
    return image;
}

inline void Send(QWidget& w, QEvent::Type type, QPoint at) {
    const auto held = type == QEvent::MouseButtonPress ? Qt::LeftButton : Qt::NoButton;
    QMouseEvent e(type, at, w.mapToGlobal(at), Qt::LeftButton, held, {});
    QCoreApplication::sendEvent(&w, &e);
}
