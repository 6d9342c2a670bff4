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

TMenuRow OrderRow(const QString& caption, TPlantOrder order, const std::function<bool()>& isAllowed) {
    order.While(isAllowed);
    return {.Caption = caption, .Action = [order] { TPlantOrder(order).Send(); }, .Enabled = isAllowed()};
}

quint32 MenuMask(const TFbName& fb) {
    return quint32(ReadTag(fb.Field(u"MenuMask")).Number());
}

TMenuRows CommandRows(TComponent& element, const TFbName& fb, int firstBit) {
    TMenuRows rows;
    TDataSource* source = DataSource();
    if (!source || !source->HasProject()) return rows;
    for (const QString& caption : source->Commands(source->FbNumber(fb.Name))) {
        const int command = int(rows.size()) + 1, bit = firstBit + command - 1;
        rows.push_back(OrderRow(caption, TPlantOrder(element).Set(fb.Field(u"Command"), command),
                                [fb, bit] { return bit < 32 && (MenuMask(fb) >> bit & 1); }));
    }
    return rows;
}
