#pragma once

#include "Misc/Guid.h"
#include "UObject/NameTypes.h"

class FArchive;
class FProperty;

/** What stands before each value of tagged data: enough to find the member again, or to pass over the value. */
struct COREUOBJECT_API FPropertyTag
{
	FName Name;
	FName Type;				// "IntProperty"
	int32 Size = 0;			// bytes of the value
	int32 ArrayIndex = 0;
	uint8 BoolVal = 0;		// the value itself, of a boolean
	FName StructName;
	FGuid StructGuid;
	FName EnumName;
	FName InnerType;		// elements of arrays, sets and optionals; keys of maps
	FName ValueType;		// values of maps
	bool HasPropertyGuid = false;
	FGuid PropertyGuid;
	int64 SizeOffset = INDEX_NONE;	// where Size was written, to fill it in afterwards

	FPropertyTag() = default;
	FPropertyTag(const FProperty* Property, int32 InArrayIndex, const uint8* Value);

	/** Reads or writes the tag. A none name ends the data, and has nothing behind it. */
	void Serialize(FArchive& Ar);
	friend FArchive& operator<<(FArchive& Ar, FPropertyTag& Tag) { Tag.Serialize(Ar); return Ar; }

	/** Fills in how many bytes were written since Begin. */
	void WriteSize(FArchive& Ar, int64 Begin);

	bool IsType(const FName& TypeName) const { return Type == TypeName; }
};
