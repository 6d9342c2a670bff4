// Signs that mean the same on every piece of equipment: who commands it, and what is wrong with it. Each has a shape of
// its own beside its colour.
#pragma once

#include "frames/pictures/art/brush.h"

namespace Art {

void ManualMark(QPainter& p, QPointF centre, double radius);    // Р in a yellow circle
void LocalMark(QPainter& p, QPointF centre, double radius);     // М in a blue square
void BlockMark(QPainter& p, QPointF centre, double radius);     // a lock
void OverrideMark(QPainter& p, QPointF centre, double radius);  // an open one
void AlarmMark(QPainter& p, QPointF centre, double radius);     // an exclamation mark in a red triangle
void MovingMark(QPainter& p, QPointF centre, double radius);    // turning arrows in an orange circle
void Crossed(QPainter& p, const QRectF& r);                     // out of order

}  // namespace Art
