#pragma once

#include "Misc/Guid.h"
#include "UObject/NameTypes.h"

class FArchive;
class FProperty;

/** The header before each value of tagged data. It holds enough to find the property again, or to skip the value. */
struct COREUOBJECT_API FPropertyTag
{
	FName Name;
	FName Type; // "IntProperty"
	int32 Size = 0; // bytes of the value
	int32 ArrayIndex = 0;
	uint8 BoolVal = 0; // The value itself, for a bool property.
	FName StructName;
	FGuid StructGuid;
	FName EnumName;
	FName InnerType; // elements of arrays, sets and optionals; keys of maps
	FName ValueType; // values of maps
	bool HasPropertyGuid = false;
	FGuid PropertyGuid;

	FPropertyTag() = default;
	explicit FPropertyTag(const FProperty* Property);

	/** Returns whether the values of both tags are stored in the same format. */
	bool HasSameType(const FPropertyTag& Other) const
	{
		// A byte that became an enumeration, or ceased to be one, is stored differently; an enumeration may change its name.
		return Type == Other.Type && StructName == Other.StructName && InnerType == Other.InnerType && ValueType == Other.ValueType
			&& EnumName.IsNone() == Other.EnumName.IsNone();
	}

	/** Reads or writes the tag. The name None ends the data and is not followed by any other field. */
	void Serialize(FArchive& Ar);
	friend FArchive& operator<<(FArchive& Ar, FPropertyTag& Tag)
	{
		Tag.Serialize(Ar);
		return Ar;
	}

	/** Writes the tag of one value and returns the offset of its size field. WriteSize fills that in after the value, starting at Begin, is written. */
	int64 Write(FArchive& Ar, int32 InSize, int32 InArrayIndex, uint8 InBoolVal = 0) const;
	static void WriteSize(FArchive& Ar, int64 SizeOffset, int64 Begin);

	bool IsType(const FName& TypeName) const { return Type == TypeName; }

private:
	void SerializeRest(FArchive& Ar);
};
