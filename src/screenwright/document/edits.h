// What the engineer does to the components of a frame, without a window. Every change is told to the designer.
#pragma once

#include "frames/kernel/frame.h"

// ── Where things stand ──────────────────────────────────────────────────────────────────────────────────────────────

constexpr int DesignIconSize = 26;  // of a component that the operator doesn't see

// A control or an icon that the engineer can click: not the frame, nor a part that an element keeps for itself.
bool IsOnDesk(TComponent& c);
bool TakesChildren(const TComponent& c);  // the frame and panels; by pasting also basins and pictures
QRect DeskBounds(TComponent& c);          // on the frame; of an invisible component, its icon
// The uppermost, innermost one, also when it is hidden or disabled; the frame where there is none.
TComponent& ComponentAt(TFrame& frame, QPoint at);

// In its parent, without what the plant's values have made of it. An element that sizes or aligns itself has the last
// word, and icons keep their size.
QRect DesignedBounds(TComponent& c);
void SetDesignedBounds(TComponent& c, const QRect& r);
void MoveComponent(TComponent& c, QPoint by);

enum TAlignOperation : quint8 {
    aoLeft,
    aoCenterAcross,
    aoSpreadAcross,
    aoRight,
    aoTop,
    aoCenterDown,
    aoSpreadDown,
    aoBottom
};
void AlignComponents(const std::vector<TComponent*>& row, TAlignOperation operation);  // the first is the reference

void BringToFront(TControl& c);
void SendToBack(TControl& c);

// ── Coming and going ────────────────────────────────────────────────────────────────────────────────────────────────

// at is a point of the frame. The component goes onto the one that was clicked, or onto the nearest parent of that one
// which takes children. Both select what they have made.
TComponent& PlaceComponent(TComponent& clicked, const TClassInfo& info, QPoint at);
TComponent& PasteComponent(TComponent& clicked, TNode tree, QPoint at);

// What a cell grid consists of is pasted into the grid: a cell takes the place and the name of the one that is given,
// and is selected. Throws for a column or a row, and when onto is no cell that it can replace.
bool IsPartOfGrid(const TNode& tree);
void PasteCell(TComponent* onto, TNode tree);

bool CanBeTaken(TComponent& c);  // copied, cut or deleted: not the frame, nor a part that an element keeps for itself
// With all below it. A cell leaves a default one in its place; a column or a row takes its cells along.
void DeleteComponent(TComponent& c);

void CopyToClipboard(const TComponent& c);
std::optional<TNode> ClipboardComponent();
