#include "st/linked_code.h"

#include <algorithm>

#include "base/bytes.h"
#include "base/format.h"
#include "base/text.h"
#include "st/address_space.h"
#include "st/procedures.h"

std::shared_ptr<const TLinkedCode> TLinkedCode::Link(const QByteArray& code, const QByteArray& links, bool relative) {
    Assert(!code.isEmpty() && !links.isEmpty() && links.size() % 4 == 2);
    auto program = std::make_shared<TLinkedCode>();
    const quint32 size = quint32(code.size());
    program->Image = code;
    TByteReader in(links);
    const quint32 length = program->CodeSize = in.U16();
    Assert(length <= size);

    // Data slots end where the first text begins.
    quint32 texts = size;
    for (TByteReader all = in; !all.AtEnd();) {
        const int what = all.Get<qint16>();
        const quint32 site = all.U16();
        if (what <= -256) texts = std::min(texts, site);
    }
    Assert(texts >= length);
    program->SlotBytes = std::min<quint32>((texts - length) & ~3u, MaxStSlots * 4);

    const auto patch = [&](quint32 site, quint32 value) {
        std::memcpy(program->Image.data() + site, &value, sizeof value);
    };
    const auto checkSlot = [&](int slot) { Assert(slot >= 0 && quint32(slot) * 4 < program->SlotBytes); };
    while (!in.AtEnd()) {
        const int what = in.Get<qint16>();
        const quint32 site = in.U16();
        if (what <= -256) {
            const int slot = -256 - what;
            checkSlot(slot);
            Assert(site >= length && site < size && site + 1 + quint8(code[site]) <= size);
            if (program->SlotTexts.size() <= size_t(slot)) program->SlotTexts.resize(size_t(slot) + 1);
            program->SlotTexts[size_t(slot)] = From1251(QByteArrayView(code).sliced(site + 1, quint8(code[site])));
            patch(length + quint32(slot) * 4, StAddress(wnSlotTexts + quint32(slot)));
            continue;
        }
        Assert(site + 4 <= length);
        if (what >= 256) {
            const int procedure = what - 256;
            if (procedure == slElements) {
                patch(site, ElementsOffset);
                continue;
            }
            const TStRow* row = FindStSlot(procedure);
            if (!row && (procedure < slAssign || procedure > slUnique))
                throw EAssert(Format(u"Не подключена ST-процедура ProcIndex=%d", procedure));
            patch(site, StAddress(wnProcedures, quint32(procedure) * ProcedureStep) - (StAddress(wnImage) + site + 4));
        } else if (what >= 0) {
            Assert(!relative);
            if (std::ranges::find(program->Params, what) == program->Params.end())
                program->Params.push_back(quint8(what));
            patch(site, StAddress(wnCells + quint32(what)));
        } else {
            checkSlot(-what - 1);
            patch(site, StAddress(wnImage, length + quint32(-what - 1) * 4));
        }
    }
    program->Decode();
    return program;
}
