#include "frames/pictures/avi_clip.h"

#include <algorithm>
#include <array>
#include <map>

#include <QDateTime>
#include <QFileInfo>

#include "base/bytes.h"
#include "base/disk_file.h"
#include "base/format.h"
#include "base/text.h"

namespace {

constexpr qint64 mostClipPixels = 32'000'000;  // in all pictures of a clip together
constexpr qint64 mostClipBytes = 4 * mostClipPixels;
constexpr size_t mostClipPictures = 32767;

class TAviReader {
public:
    TAviClip Read(QByteArrayView file) {
        TByteReader r(file);
        if (!file.startsWith("RIFF") || file.size() < 12 || !file.sliced(8).startsWith("AVI "))
            Refuse(u"это не файл AVI");
        r.Skip(4);
        ReadList(r.Take(r.U32()), 0);
        if (clip.Pictures.empty()) Refuse(u"в клипе нет кадров");
        return std::move(clip);
    }

private:
    enum TCoding : quint32 { plainRows = 0, runLength8 = 1 };

    [[noreturn]] static void Refuse(QStringView why) { throw EInOutError(why.toString()); }

    void ReadList(QByteArrayView list, int depth) {
        constexpr int deepest = 3, chunkHead = 8;
        if (depth > deepest) Refuse(u"клип повреждён");
        TByteReader r(list);
        r.Skip(4);  // its kind: the chunks tell by themselves what they are
        while (r.Left() >= chunkHead) {
            const QByteArray id = r.Take(4).toByteArray();
            const QByteArrayView chunk = r.Take(r.U32());
            if (chunk.size() % 2 && !r.AtEnd()) r.Skip(1);
            if (id == "LIST")
                ReadList(chunk, depth + 1);
            else if (id == "strh")
                ReadStreamHead(TByteReader(chunk));
            else if (id == "strf" && !video.isEmpty() && canvas.isNull())
                ReadPictureFormat(TByteReader(chunk));
            else if (!canvas.isNull() && (id == video + "db" || id == video + "dc"))
                ReadPicture(chunk);
        }
    }

    void ReadStreamHead(TByteReader r) {
        constexpr int beforePace = 16;
        constexpr qint64 fastest = 15, slowest = 60'000;
        const int stream = streams++;
        if (!r.Take(4).startsWith("vids") || !video.isEmpty()) return;
        video = QByteArray::number(stream).rightJustified(2, '0');
        r.Skip(beforePace);
        const qint64 seconds = r.U32(), pictures = r.U32();
        if (pictures > 0) clip.Interval = int(std::clamp(1000 * seconds / pictures, fastest, slowest));
    }

    void ReadPictureFormat(TByteReader r) {
        constexpr int longestSide = 4096;
        const quint32 headSize = r.U32();
        const qint64 width = r.I32(), height = r.I32();
        r.Skip(2);  // planes
        bits = r.U16();
        coding = TCoding(r.U32());
        const bool isPlain = coding == plainRows && (bits == 8 || bits == 16 || bits == 24 || bits == 32);
        if (!isPlain && !(coding == runLength8 && bits == 8)) Refuse(u"клип должен быть несжатым или в формате RLE8");
        if (width <= 0 || height == 0 || width > longestSide || std::abs(height) > longestSide)
            Refuse(u"недопустимый размер кадра");
        isTopDown = height < 0;
        r.Seek(headSize);
        for (QRgb& color : palette) color = (r.Left() >= 4 ? r.U32() : 0) | opaque;
        canvas = QImage(int(width), int(std::abs(height)), QImage::Format_RGB32);
        canvas.fill(palette[0]);
    }

    // An empty chunk repeats the picture before it, and a run-length coded one holds only what differs from that.
    void ReadPicture(QByteArrayView chunk) {
        if (!chunk.isEmpty()) pixels += canvas.width() * canvas.height();
        if (pixels > mostClipPixels || clip.Pictures.size() >= mostClipPictures) Refuse(u"клип слишком велик");
        if (!chunk.isEmpty()) coding == runLength8 ? ReadRuns(TByteReader(chunk)) : ReadRows(TByteReader(chunk));
        clip.Pictures.push_back(canvas);
    }

    QRgb* Row(int y) { return reinterpret_cast<QRgb*>(canvas.scanLine(isTopDown ? y : canvas.height() - 1 - y)); }

    void ReadRows(TByteReader r) {
        const int rowBytes = (canvas.width() * bits + 31) / 32 * 4;
        for (int y = 0; y < canvas.height(); ++y) {
            TByteReader from(r.Take(rowBytes));
            std::generate_n(Row(y), canvas.width(), [&] { return ReadPixel(from); });
        }
    }

    QRgb ReadPixel(TByteReader& r) const {
        if (bits == 8) return palette[r.U8()];
        if (bits == 32) return r.U32() | opaque;
        const quint32 low = r.U16();
        if (bits == 24) return low | quint32(r.U8()) << 16 | opaque;
        const auto part = [low](int shift) { return int(low >> shift & 31) * 255 / 31; };
        return qRgb(part(10), part(5), part(0));
    }

    void ReadRuns(TByteReader r) {
        enum { endOfRow, endOfPicture, jump };
        qint64 x = 0, y = 0;
        const auto put = [&](quint8 index) {
            if (x < canvas.width()) Row(int(y))[x] = palette[index];
            ++x;
        };
        while (!r.AtEnd() && y < canvas.height()) {
            const int count = r.U8(), code = r.U8();
            if (count > 0) {
                for (int i = 0; i < count; ++i) put(quint8(code));
            } else if (code == endOfRow) {
                x = 0;
                ++y;
            } else if (code == endOfPicture) {
                return;
            } else if (code == jump) {
                x += r.U8();
                y += r.U8();
            } else {
                for (int i = 0; i < code; ++i) put(r.U8());
                r.Skip(code % 2);
            }
        }
    }

    static constexpr QRgb opaque = 0xFF000000;

    TAviClip clip;
    int streams = 0;
    QByteArray video;  // the number of the stream of pictures, as its chunks begin with it
    int bits = 0;
    TCoding coding = plainRows;
    bool isTopDown = false;
    std::array<QRgb, 256> palette{};
    QImage canvas;
    qint64 pixels = 0;
};

}  // namespace

TAviClip ReadAviClip(QByteArrayView file) {
    return TAviReader().Read(file);
}

std::shared_ptr<const TAviClip> LoadAviClip(const QString& fileName) {
    static std::map<std::pair<QString, QDateTime>, std::weak_ptr<const TAviClip>> loaded;
    const QFileInfo file(fileName);
    auto& known = loaded[{fileName, file.lastModified()}];
    if (auto clip = known.lock()) return clip;
    if (file.size() > mostClipBytes) throw EInOutError(Format(u"Файл %s: клип слишком велик", fileName));
    const QByteArray bytes = ReadWholeFile(fileName);
    try {
        const auto clip = std::make_shared<const TAviClip>(ReadAviClip(bytes));
        known = clip;
        return clip;
    } catch (const EError& e) {
        throw EInOutError(Format(u"Файл %s: %s", fileName, e.Message));
    }
}
