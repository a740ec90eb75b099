#pragma once

#include "Containers/Array.h"
#include "Math/MathFwd.h"
#include "Misc/DateTime.h"
#include "Misc/Guid.h"
#include "Serialization/MemoryReader.h"
#include "Serialization/MemoryWriter.h"
#include "UObject/NameTypes.h"

struct FColor;
struct FLinearColor;
struct FRandomStream;

/** The types that a variant can hold. The numbers are stored, so they must not change. */
enum class EVariantTypes : int32
{
	Empty = 0,
	Ansichar = 1,
	Bool = 2,
	Box = 3,
	BoxSphereBounds = 4,
	ByteArray = 5,
	Color = 6,
	DateTime = 7,
	Double = 8,
	Enum = 9,
	Float = 10,
	Guid = 11,
	Int8 = 12,
	Int16 = 13,
	Int32 = 14,
	Int64 = 15,
	IntRect = 16,
	LinearColor = 17,
	Matrix = 18,
	Name = 19,
	Plane = 20,
	Quat = 21,
	RandomStream = 22,
	Rotator = 23,
	String = 24,
	Widechar = 25,
	Timespan = 26,
	Transform = 27,
	TwoVectors = 28,
	UInt8 = 29,
	UInt16 = 30,
	UInt32 = 31,
	UInt64 = 32,
	Vector = 33,
	Vector2d = 34,
	Vector4 = 35,
	IntPoint = 36,
	IntVector = 37,
	NetworkGUID = 38,
	Custom = 0x40, // the first number that other code may use for its own types
};

template<typename T> struct TVariantTraits;

#define DECLARE_VARIANT_TYPE(Type, Code) \
	template<> struct TVariantTraits<Type> \
	{ \
		static constexpr EVariantTypes GetType() { return EVariantTypes::Code; } \
	};
DECLARE_VARIANT_TYPE(ANSICHAR, Ansichar)
DECLARE_VARIANT_TYPE(WIDECHAR, Widechar)
DECLARE_VARIANT_TYPE(bool, Bool)
DECLARE_VARIANT_TYPE(float, Float)
DECLARE_VARIANT_TYPE(double, Double)
DECLARE_VARIANT_TYPE(int8, Int8)
DECLARE_VARIANT_TYPE(int16, Int16)
DECLARE_VARIANT_TYPE(int32, Int32)
DECLARE_VARIANT_TYPE(int64, Int64)
DECLARE_VARIANT_TYPE(uint8, UInt8)
DECLARE_VARIANT_TYPE(uint16, UInt16)
DECLARE_VARIANT_TYPE(uint32, UInt32)
DECLARE_VARIANT_TYPE(uint64, UInt64)
DECLARE_VARIANT_TYPE(TArray<uint8>, ByteArray)
DECLARE_VARIANT_TYPE(FString, String)
DECLARE_VARIANT_TYPE(FName, Name)
DECLARE_VARIANT_TYPE(FGuid, Guid)
DECLARE_VARIANT_TYPE(FDateTime, DateTime)
DECLARE_VARIANT_TYPE(FTimespan, Timespan)
DECLARE_VARIANT_TYPE(FColor, Color)
DECLARE_VARIANT_TYPE(FLinearColor, LinearColor)
DECLARE_VARIANT_TYPE(FRandomStream, RandomStream)
DECLARE_VARIANT_TYPE(FVector, Vector)
DECLARE_VARIANT_TYPE(FVector2D, Vector2d)
DECLARE_VARIANT_TYPE(FVector4, Vector4)
DECLARE_VARIANT_TYPE(FRotator, Rotator)
DECLARE_VARIANT_TYPE(FQuat, Quat)
DECLARE_VARIANT_TYPE(FTransform, Transform)
DECLARE_VARIANT_TYPE(FMatrix, Matrix)
DECLARE_VARIANT_TYPE(FPlane, Plane)
DECLARE_VARIANT_TYPE(FBox, Box)
DECLARE_VARIANT_TYPE(FBoxSphereBounds, BoxSphereBounds)
DECLARE_VARIANT_TYPE(FIntPoint, IntPoint)
DECLARE_VARIANT_TYPE(FIntVector, IntVector)
#undef DECLARE_VARIANT_TYPE

/** Holds a value of any of these types, as its type and its serialised bytes. Two variants are equal if both are the same. */
class FVariant
{
public:
	FVariant() = default;
	FVariant(const TCHAR* Text)
		: FVariant(FString(Text))
	{}
	template<typename T>
		requires requires { TVariantTraits<T>::GetType(); }
	FVariant(const T& Value)
	{
		Store(Value);
	}
	template<typename EnumType>
		requires std::is_enum_v<EnumType>
	FVariant(EnumType Value)
	{
		Store(static_cast<std::underlying_type_t<EnumType>>(Value));
		Type = EVariantTypes::Enum;
	}

	EVariantTypes GetType() const { return Type; }
	int32 GetSize() const { return Value.Num(); }
	bool IsEmpty() const { return Type == EVariantTypes::Empty; }
	void Empty() { *this = FVariant(); }

	/** Returns the value, or a default value if the variant holds another type or nothing. */
	template<typename T> T GetValue() const
	{
		T Result{};
		if constexpr (std::is_enum_v<T> || (std::is_arithmetic_v<T> && !std::is_same_v<T, bool>))
		{
			// The value can be copied, because its serialised bytes are those in memory.
			if (Type == TypeOf<T>() && Value.Num() == sizeof(T))
			{
				__builtin_memcpy(&Result, Value.GetData(), sizeof(T));
			}
		}
		else if (Type == TVariantTraits<T>::GetType())
		{
			FMemoryReader Reader(Value, true);
			Reader << Result;
			if (Reader.IsError())
			{
				return T{};
			}
		}
		return Result;
	}

	friend bool operator==(const FVariant& A, const FVariant& B) { return A.Type == B.Type && A.Value == B.Value; }

	template<typename ArchiveType> friend ArchiveType& operator<<(ArchiveType& Ar, FVariant& Variant)
	{
		Ar << reinterpret_cast<int32&>(Variant.Type);
		Ar << Variant.Value;
		return Ar;
	}

private:
	template<typename T> static constexpr EVariantTypes TypeOf()
	{
		if constexpr (std::is_enum_v<T>)
		{
			return EVariantTypes::Enum;
		}
		else
		{
			return TVariantTraits<T>::GetType();
		}
	}

	template<typename T> void Store(const T& NewValue)
	{
		Type = TVariantTraits<T>::GetType();
		FMemoryWriter Writer(Value, true);
		Writer << const_cast<T&>(NewValue); // an archive that writes does not change the value
	}

	EVariantTypes Type = EVariantTypes::Empty;
	TArray<uint8> Value;
};
