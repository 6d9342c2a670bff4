// Values between an OPC server and the fields of blocks: which types go together, and how a value crosses.
#pragma once

#include "blocks/opc/opc_da.h"
#include "engine/field_types.h"

QString VarTypeName(TVarType type);  // "VT_I4"; the number when it has no name
TVarType VarTypeOf(TStorage storage);
bool VarTypesCompatible(TVarType a, TVarType b);
bool IsRequestableType(TVarType type);

// The value in the requested type. One that this type cannot hold gives its zero, and so does an empty text.
QVariant ConvertVariant(const TOPCVariant& value, TVarType requested);

QVariant FieldToVariant(const void* field, TStorage storage);
bool SameVariant(const QVariant& a, const QVariant& b);  // floats to the last bit, and NaN is NaN
// False, and the field stays: a float that is not finite, a text that no project file could hold.
bool VariantToField(const QVariant& value, void* field, TStorage storage);

TItemProperties GetItemProperties(IOPCItemProperties& server, const QString& itemId);  // empty after any error
TVarType CanonicalTypeOf(const TItemProperties& properties);                           // varNull: they don't tell
