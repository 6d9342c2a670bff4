#include "frames/kernel/fb_menu.h"

#include "frames/kernel/frame.h"
#include "frames/kernel/order.h"

TMenuRow DetailRow(const QString& fbName, bool isForced) {
    TDataSource* source = DataSource();
    return {.Caption = u"Детальная информация"_s,
            .Action =
                [fbName] {
                    if (DataSource()) DataSource()->ShowDetail(fbName);
                },
            .Enabled = !fbName.trimmed().isEmpty(),
            .Visible = isForced || (source && source->IsSimulation()),
            .IsDetail = true};
}

TMenuRow DetailFrameRow(TControl& element) {
    return {.Caption = u"Форма детализации "_s,
            .Action =
                [&element] {
                    if (TFrame* f = element.Frame(); f && f->Host) f->Host->ShowDetailFrame(element);
                },
            .Visible = !element.DetailFrame().trimmed().isEmpty(),
            .IsDetail = true};
}

quint32 MenuMask(const TFbName& fb) {
    return quint32(ReadTag(fb.Field(u"MenuMask")).Number());
}

TMenuRows CommandRows(TComponent& element, const TFbName& fb) {
    TMenuRows rows;
    TDataSource* source = DataSource();
    if (!source || !source->HasProject()) return rows;
    const quint32 mask = MenuMask(fb);
    for (const QString& caption : source->Commands(source->FbNumber(fb.Name))) {
        const int bit = int(rows.size());
        const TPlantOrder order = TPlantOrder(element).Set(fb.Field(u"Command"), bit + 1);
        rows.push_back({.Caption = caption,
                        .Action = [order] { TPlantOrder(order).Send(); },
                        .Enabled = bit < 32 && (mask >> bit & 1)});
    }
    return rows;
}
