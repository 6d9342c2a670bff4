#include "frames/pictures/metafile.h"

#include <zlib.h>

#include "base/bytes.h"
#include "frames/pictures/metafile_player.h"

struct TMetaFileEx::TData {
    QByteArray File, Stored;
    QSize Size;
    std::vector<QPixmap> Shots;  // the picture at the sizes last asked for, the newest last

    const QPixmap& Shot(QSize size);
};

namespace {

constexpr qsizetype largest = 64 << 20;  // a few bytes can unpack to gigabytes

QByteArray Unpack(QByteArrayView packed) {
    z_stream z{};
    z.next_in = reinterpret_cast<Bytef*>(const_cast<char*>(packed.data()));
    z.avail_in = uInt(packed.size());
    Assert(inflateInit(&z) == Z_OK);
    QByteArray all;
    int result = Z_OK;
    while (result == Z_OK && all.size() < largest) {
        const qsizetype before = all.size();
        all.resize(before + std::max<qsizetype>(4096, before));
        z.next_out = reinterpret_cast<Bytef*>(all.data() + before);
        z.avail_out = uInt(all.size() - before);
        result = inflate(&z, Z_NO_FLUSH);
        all.truncate(all.size() - z.avail_out);
    }
    inflateEnd(&z);
    if (result != Z_STREAM_END) throw EValue(QStringLiteral("Данные рисунка повреждены"));
    return all;
}

QByteArray StoredMetafile(const QByteArray& file) {
    TByteWriter plain;
    plain.I32(qint32(file.size() + 4));
    plain.Bytes(file);
    const QByteArray packed = qCompress(plain.Data(), 9).sliced(4);  // without the length that Qt puts before it
    TByteWriter block;
    block.I32(qint32(packed.size()));
    block.Put<float>(float(plain.Pos()) / float(packed.size()));
    block.Bytes(packed);
    return block.Release();
}

}  // namespace

const QPixmap& TMetaFileEx::TData::Shot(QSize size) {
    const auto known = std::find_if(Shots.begin(), Shots.end(), [&](const QPixmap& s) { return s.size() == size; });
    if (known != Shots.end()) {
        std::rotate(known, known + 1, Shots.end());
        return Shots.back();
    }
    if (Shots.size() >= 8) Shots.erase(Shots.begin());
    Shots.push_back(QPixmap::fromImage(PlayMetafile(File, size)));
    return Shots.back();
}

// What a frame could not give back is refused before it gets into one.
TMetaFileEx TMetaFileEx::FromFile(const QByteArray& file) {
    if (file.size() + 4 >= largest) throw EValue(QStringLiteral("Рисунок слишком велик"));
    TMetaFileEx picture;
    picture.data = std::make_shared<TData>();
    picture.data->File = file;
    picture.data->Size = MetafileSize(file);
    return picture;
}

// int32 length of the packed block, float ratio for information, the block; inside int32 length with itself, the file.
TMetaFileEx TMetaFileEx::FromStored(const QByteArray& block) try {
    TByteReader stored(block);
    const qsizetype packed = stored.I32();
    stored.Skip(4);
    const QByteArray plain = Unpack(stored.Take(packed));
    TByteReader inner(plain);
    const qsizetype length = inner.I32();
    if (length <= 4) return {};
    TMetaFileEx picture = FromFile(inner.Take(length - 4).toByteArray());
    picture.data->Stored = block;
    return picture;
} catch (const EValue&) {
    throw;
} catch (const EError& e) {
    throw EValue(e.Message);
}

QSize TMetaFileEx::Size() const {
    return data ? data->Size : QSize(0, 0);
}

const QByteArray& TMetaFileEx::File() const {
    static const QByteArray none;
    return data ? data->File : none;
}

QByteArray TMetaFileEx::Stored() const {
    if (!data) return StoredMetafile({});
    if (data->Stored.isEmpty()) data->Stored = StoredMetafile(data->File);
    return data->Stored;
}

void TMetaFileEx::Draw(QPainter& p, const QRect& r) const {
    if (IsEmpty() || r.isEmpty()) return;
    const qreal ratio = p.device()->devicePixelRatioF();
    p.drawPixmap(r, data->Shot((QSizeF(r.size()) * ratio).toSize().boundedTo({4096, 4096})));
}
