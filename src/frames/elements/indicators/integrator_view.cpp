#include "frames/elements/indicators/integrator_view.h"

#include "frames/kernel/text_line.h"

namespace {

size_t KeptCount(const TFieldValue& nAVS) {
    return NumberAs<quint8>(std::max(nAVS.Number(), 0.0));  // no block has more fields than a byte counts
}

}  // namespace

void TIntegratorView::Paint(QPainter& p) {
    for (int row = 0; row < int(kept.size()); ++row) {
        const TKept& shown = kept.rbegin()[showsHistory ? row : 0];
        const QRect r(0, row * RowHeight, Width, RowHeight);
        p.fillRect(r, shown.IsOk ? OKColor : FaultColor);
        DrawTextLine(p, r, r.adjusted(6, 4, 0, 0), KeepsDigits, shown.Value ? ValueFormat(*shown.Value) : NoValueText);
        p.fillRect(2, r.top() - 2, Width - 4, 1, Qt::black);
        p.fillRect(2, r.top() - 3, Width - 4, 1, Qt::white);
    }
    p.setBrush(Qt::NoBrush);
    p.setPen(Qt::white);
    p.drawRect(1, 2, Width - 2, Height - 4);
    p.setPen(Qt::black);
    p.drawRect(3, 3, Width - 6, Height - 6);
}

void TIntegratorView::SetValueFormat(const TFloatFormat& format) {
    format.Check(1974.1112, u"'%s' неверное значение формата");
    ValueFormat = format;
}

void TDataIntegr::ForgetValues() {
    TBound::ForgetValues();
    kept.clear();
    if (ownHeight) SetBounds({Left, Top, Width, *std::exchange(ownHeight, {})});
}

std::vector<TLink> TDataIntegr::Links() {
    std::vector<TLink> links{TLink(FbName.Field(u"Command")),
                             {FbName.Field(u"VisHist"), &showsHistory},
                             {FbName.Field(u"nAVS"), [this](const TFieldValue& v) { count = KeptCount(v); }},
                             TLink(FbName.Field(u"MenuMask"))};
    for (TLink& link : links) link.IsNeeded = true;
    kept.resize(KeptCount(ReadTag(FbName.Field(u"nAVS"))));
    for (size_t i = 0; i < kept.size(); ++i) {
        links.emplace_back(FbName.Field(Format(u"EdVal%d", i + 1)),
                           [this, i](const TFieldValue& v) { kept[i].Value = v.Number(); });
        links.emplace_back(FbName.Field(Format(u"IsOk%d", i + 1)), &kept[i].IsOk);
    }
    return links;
}

void TDataIntegr::ValuesTaken() {
    if (count != kept.size()) return BindAnew();
    if (IsDesigning()) return;
    if (showsHistory && !ownHeight) ownHeight = Height;
    const int rows = showsHistory ? std::max(int(count), 1) : 1;  // with no row nobody could reach its menu
    if (ownHeight) SetBounds({Left, Top, Width, rows * RowHeight});
}

TMenuRows TDataIntegr::MenuRows() {
    TMenuRows rows = IsUnbound() ? TMenuRows() : CommandRows(*this, FbName);
    rows.insert(rows.begin(), DetailRow(FbName.Name, ForceShowDetail));
    return rows;
}

const TClassInfo TIntegratorView::Info =
    Published<TIntegratorView>("TIntegratorView", TGraphicElem::Info,
                               {
                                   P<&TIntegratorView::ValueFormat, &TIntegratorView::SetValueFormat>("ValueFormat"),
                                   P<&TIntegratorView::OKColor>("OKColor"),
                                   P<&TIntegratorView::FaultColor>("FaultColor"),
                               });
const TClassInfo TDataIntegr::Info = Published<TDataIntegr>("TDataIntegr", TIntegratorView::Info,
                                                            {
                                                                P<&TDataIntegr::FbName>("FbName"),
                                                                P<&TDataIntegr::ForceShowDetail>("ForceShowDetail"),
                                                            });
