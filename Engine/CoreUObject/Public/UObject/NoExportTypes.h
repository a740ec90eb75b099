/*
 * Tells reflection how to handle value types that are declared in plain C++ headers without
 * reflection macros. The trait specializations are compiled, and select the operations that
 * TCppStructOps offers for each struct; ReflectedTypes::StructOps creates that object and the
 * struct tables refer to it. The mirror declarations at the end are parsed by the header tool,
 * which takes member names and types from them for its property tables. The two halves work
 * together: a mirror without members leaves its struct's data entirely to the operations chosen by
 * the traits.
 */
#pragma once

// Reflection data for the structs of modules below the object system: their members, and the operations that they implement themselves.

#include "Math/Axis.h"
#include "Math/Box.h"
#include "Math/Box2D.h"
#include "Math/BoxSphereBounds.h"
#include "Math/Color.h"
#include "Math/IntPoint.h"
#include "Math/IntVector.h"
#include "Math/Interval.h"
#include "Math/Plane.h"
#include "Math/Quat.h"
#include "Math/RandomStream.h"
#include "Math/Rotator.h"
#include "Math/Transform.h"
#include "Math/Vector.h"
#include "Math/Vector2D.h"
#include "Math/Vector4.h"
#include "Misc/DateTime.h"
#include "Misc/FrameTime.h"
#include "Misc/Guid.h"
#include "Misc/Timespan.h"
#include "UObject/SoftObjectPath.h"
#include "UObject/TopLevelAssetPath.h"
#include "UObject/Class.h"
#include "UObject/ObjectMacros.h"
#include "UObject/StructOpsTypeTraits.h"
#include "NoExportTypes.generated.h"

// A specialization must be visible before TCppStructOps is instantiated for the struct, or the
// general template would be used in its place. Code that needs these operations therefore includes
// this header first.
template<> struct TStructOpsTypeTraits<FVector> : public TStructOpsTypeTraitsBase2<FVector>
{
	// These enumerators hide the ones inherited from TStructOpsTypeTraitsBase2, so a trait that is
	// not listed keeps the default of the base. Each listed trait is a promise about the real
	// type: WithIdenticalViaEquality needs an operator==, WithSerializer a Serialize function and
	// WithNetSerializer a NetSerialize function.
	enum
	{
		WithIdenticalViaEquality = true,
		// Zero-filled memory counts as a constructed value, so a block of these structs can be
		// cleared instead of running a constructor for each one.
		WithZeroConstructor = true,
		WithSerializer = true,
		WithNetSerializer = true
	};
};

template<> struct TStructOpsTypeTraits<FVector3f> : public TStructOpsTypeTraitsBase2<FVector3f>
{
	enum
	{
		WithIdenticalViaEquality = true,
		WithZeroConstructor = true,
		WithSerializer = true,
		WithNetSerializer = true
	};
};

template<> struct TStructOpsTypeTraits<FVector2D> : public TStructOpsTypeTraitsBase2<FVector2D>
{
	enum
	{
		WithIdenticalViaEquality = true,
		WithZeroConstructor = true,
		WithSerializer = true,
		WithNetSerializer = true
	};
};

template<> struct TStructOpsTypeTraits<FVector2f> : public TStructOpsTypeTraitsBase2<FVector2f>
{
	enum
	{
		WithIdenticalViaEquality = true,
		WithZeroConstructor = true,
		WithSerializer = true,
		WithNetSerializer = true
	};
};

// Unlike FVector, this struct has no WithNetSerializer, so it claims no compact network format of
// its own. The same holds for FPlane.
template<> struct TStructOpsTypeTraits<FVector4> : public TStructOpsTypeTraitsBase2<FVector4>
{
	enum
	{
		WithIdenticalViaEquality = true,
		WithZeroConstructor = true,
		WithSerializer = true
	};
};

template<> struct TStructOpsTypeTraits<FPlane> : public TStructOpsTypeTraitsBase2<FPlane>
{
	enum
	{
		WithIdenticalViaEquality = true,
		WithZeroConstructor = true,
		WithSerializer = true
	};
};

template<> struct TStructOpsTypeTraits<FRotator> : public TStructOpsTypeTraitsBase2<FRotator>
{
	enum
	{
		WithIdenticalViaEquality = true,
		WithZeroConstructor = true,
		WithSerializer = true,
		WithNetSerializer = true
	};
};

// WithZeroConstructor is left out here. Zeroed memory would give W = 0, whereas the identity
// rotation is (0, 0, 0, 1).
template<> struct TStructOpsTypeTraits<FQuat> : public TStructOpsTypeTraitsBase2<FQuat>
{
	enum
	{
		WithIdenticalViaEquality = true,
		WithSerializer = true,
		WithNetSerializer = true
	};
};

template<> struct TStructOpsTypeTraits<FIntPoint> : public TStructOpsTypeTraitsBase2<FIntPoint>
{
	enum
	{
		WithIdenticalViaEquality = true,
		WithZeroConstructor = true,
		WithSerializer = true
	};
};

template<> struct TStructOpsTypeTraits<FIntVector> : public TStructOpsTypeTraitsBase2<FIntVector>
{
	enum
	{
		WithIdenticalViaEquality = true,
		WithZeroConstructor = true,
		WithSerializer = true
	};
};

// A zeroed box has IsValid = 0, which marks it as empty rather than as a box around the origin.
template<> struct TStructOpsTypeTraits<FBox> : public TStructOpsTypeTraitsBase2<FBox>
{
	enum
	{
		WithIdenticalViaEquality = true,
		WithZeroConstructor = true,
		WithSerializer = true
	};
};

template<> struct TStructOpsTypeTraits<FBox2D> : public TStructOpsTypeTraitsBase2<FBox2D>
{
	enum
	{
		WithIdenticalViaEquality = true,
		WithZeroConstructor = true,
		WithSerializer = true
	};
};

template<> struct TStructOpsTypeTraits<FColor> : public TStructOpsTypeTraitsBase2<FColor>
{
	enum
	{
		WithIdenticalViaEquality = true,
		WithZeroConstructor = true,
		WithSerializer = true
	};
};

template<> struct TStructOpsTypeTraits<FLinearColor> : public TStructOpsTypeTraitsBase2<FLinearColor>
{
	enum
	{
		WithIdenticalViaEquality = true,
		WithZeroConstructor = true,
		WithSerializer = true
	};
};

// Neither equality nor zero construction is claimed. The mirror lists no members either, so the
// stream's own serializer is what carries its state.
template<> struct TStructOpsTypeTraits<FRandomStream> : public TStructOpsTypeTraitsBase2<FRandomStream>
{
	enum
	{
		WithSerializer = true
	};
};

template<> struct TStructOpsTypeTraits<FGuid> : public TStructOpsTypeTraitsBase2<FGuid>
{
	enum
	{
		WithIdenticalViaEquality = true,
		WithZeroConstructor = true,
		WithSerializer = true,
		// The text traits let the struct write and parse its own text form, in place of the member
		// list in parentheses that reflection produces by default.
		WithExportTextItem = true,
		WithImportTextItem = true
	};
};

template<> struct TStructOpsTypeTraits<FDateTime> : public TStructOpsTypeTraitsBase2<FDateTime>
{
	enum
	{
		WithIdenticalViaEquality = true,
		WithZeroConstructor = true,
		WithSerializer = true,
		WithExportTextItem = true,
		WithImportTextItem = true
	};
};

template<> struct TStructOpsTypeTraits<FTimespan> : public TStructOpsTypeTraitsBase2<FTimespan>
{
	enum
	{
		WithIdenticalViaEquality = true,
		WithZeroConstructor = true,
		WithSerializer = true,
		WithExportTextItem = true,
		WithImportTextItem = true
	};
};

template<> struct TStructOpsTypeTraits<FTopLevelAssetPath> : public TStructOpsTypeTraitsBase2<FTopLevelAssetPath>
{
	enum
	{
		WithIdenticalViaEquality = true,
		WithSerializer = true
	};
};

template<> struct TStructOpsTypeTraits<FSoftObjectPath> : public TStructOpsTypeTraitsBase2<FSoftObjectPath>
{
	enum
	{
		WithIdenticalViaEquality = true,
		WithSerializer = true,
		WithExportTextItem = true,
		WithImportTextItem = true,
		// Lets the struct accept a value that was saved under a different property type, for
		// example after a member was changed from a string to a path. Without it, such a value
		// would not be converted by this struct.
		WithSerializeFromMismatchedTag = true
	};
};

// Traits are looked up by exact type. Although FSoftClassPath derives from FSoftObjectPath, it
// would not pick up that specialization, so the list is repeated and has to be kept in step.
template<> struct TStructOpsTypeTraits<FSoftClassPath> : public TStructOpsTypeTraitsBase2<FSoftClassPath>
{
	enum
	{
		WithIdenticalViaEquality = true,
		WithSerializer = true,
		WithExportTextItem = true,
		WithImportTextItem = true,
		WithSerializeFromMismatchedTag = true
	};
};

// These declarations are for the header tool only; the compiler sees the real types.
#if !CPP

UENUM(BlueprintType)
namespace EAxis
{
	// A plain enumeration inside a namespace is the Namespaced form of EEnumForm, whose C++ type
	// is written EAxis::Type. Values count from 0, so None is 0, X is 1 and Z is 3.
	enum Type
	{
		None,
		X,
		Y,
		Z,
	};
}

// Because of noexport, the struct is described to reflection while its C++ definition stays
// elsewhere. Names and types must match that definition: three doubles take 24 bytes here, against
// 12 for the floats of FVector3f.
USTRUCT(noexport, BlueprintType)
struct FVector
{
	// SaveGame keeps the member when an archive writes only members marked for saved games;
	// without it, the component would be dropped there.
	UPROPERTY(EditAnywhere, BlueprintReadWrite, SaveGame)
	double X;

	UPROPERTY(EditAnywhere, BlueprintReadWrite, SaveGame)
	double Y;

	UPROPERTY(EditAnywhere, BlueprintReadWrite, SaveGame)
	double Z;
};

USTRUCT(noexport, BlueprintType)
struct FVector3f
{
	UPROPERTY(EditAnywhere, BlueprintReadWrite, SaveGame)
	float X;

	UPROPERTY(EditAnywhere, BlueprintReadWrite, SaveGame)
	float Y;

	UPROPERTY(EditAnywhere, BlueprintReadWrite, SaveGame)
	float Z;
};

USTRUCT(noexport, BlueprintType)
struct FVector2D
{
	UPROPERTY(EditAnywhere, BlueprintReadWrite, SaveGame)
	double X;

	UPROPERTY(EditAnywhere, BlueprintReadWrite, SaveGame)
	double Y;
};

USTRUCT(noexport, BlueprintType)
struct FVector2f
{
	UPROPERTY(EditAnywhere, BlueprintReadWrite, SaveGame)
	float X;

	UPROPERTY(EditAnywhere, BlueprintReadWrite, SaveGame)
	float Y;
};

USTRUCT(noexport, BlueprintType)
struct FVector4
{
	UPROPERTY(EditAnywhere, BlueprintReadWrite, SaveGame)
	double X;

	UPROPERTY(EditAnywhere, BlueprintReadWrite, SaveGame)
	double Y;

	UPROPERTY(EditAnywhere, BlueprintReadWrite, SaveGame)
	double Z;

	UPROPERTY(EditAnywhere, BlueprintReadWrite, SaveGame)
	double W;
};

// X, Y and Z are the normal and W is the distance along it from the origin: (0, 0, 1, 5) holds the
// points whose Z is 5.
USTRUCT(noexport, BlueprintType)
struct FPlane
{
	UPROPERTY(EditAnywhere, BlueprintReadWrite, SaveGame)
	double X;

	UPROPERTY(EditAnywhere, BlueprintReadWrite, SaveGame)
	double Y;

	UPROPERTY(EditAnywhere, BlueprintReadWrite, SaveGame)
	double Z;

	UPROPERTY(EditAnywhere, BlueprintReadWrite, SaveGame)
	double W;
};

USTRUCT(noexport, BlueprintType)
struct FRotator
{
	// Angles are in degrees. Pitch turns about the Y axis, Yaw about Z and Roll about X.
	UPROPERTY(EditAnywhere, BlueprintReadWrite, SaveGame)
	double Pitch;

	UPROPERTY(EditAnywhere, BlueprintReadWrite, SaveGame)
	double Yaw;

	UPROPERTY(EditAnywhere, BlueprintReadWrite, SaveGame)
	double Roll;
};

USTRUCT(noexport, BlueprintType)
struct FQuat
{
	UPROPERTY(EditAnywhere, BlueprintReadWrite, SaveGame)
	double X;

	UPROPERTY(EditAnywhere, BlueprintReadWrite, SaveGame)
	double Y;

	UPROPERTY(EditAnywhere, BlueprintReadWrite, SaveGame)
	double Z;

	UPROPERTY(EditAnywhere, BlueprintReadWrite, SaveGame)
	double W;
};

// FTransform has no traits above, so it uses the defaults, while its FQuat and FVector members
// have operations of their own.
USTRUCT(noexport, BlueprintType)
struct FTransform
{
	UPROPERTY(EditAnywhere, BlueprintReadWrite, SaveGame)
	FQuat Rotation;

	UPROPERTY(EditAnywhere, BlueprintReadWrite, SaveGame)
	FVector Translation;

	UPROPERTY(EditAnywhere, BlueprintReadWrite, SaveGame)
	FVector Scale3D;
};

USTRUCT(noexport, BlueprintType)
struct FIntPoint
{
	UPROPERTY(EditAnywhere, BlueprintReadWrite, SaveGame)
	int32 X;

	UPROPERTY(EditAnywhere, BlueprintReadWrite, SaveGame)
	int32 Y;
};

USTRUCT(noexport, BlueprintType)
struct FIntVector
{
	UPROPERTY(EditAnywhere, BlueprintReadWrite, SaveGame)
	int32 X;

	UPROPERTY(EditAnywhere, BlueprintReadWrite, SaveGame)
	int32 Y;

	UPROPERTY(EditAnywhere, BlueprintReadWrite, SaveGame)
	int32 Z;
};

USTRUCT(noexport, BlueprintType)
struct FBox
{
	UPROPERTY(EditAnywhere, BlueprintReadWrite, SaveGame)
	FVector Min;

	UPROPERTY(EditAnywhere, BlueprintReadWrite, SaveGame)
	FVector Max;

	UPROPERTY(EditAnywhere, BlueprintReadWrite, SaveGame)
	uint8 IsValid;
};

USTRUCT(noexport, BlueprintType)
struct FBox2D
{
	UPROPERTY(EditAnywhere, BlueprintReadWrite, SaveGame)
	FVector2D Min;

	UPROPERTY(EditAnywhere, BlueprintReadWrite, SaveGame)
	FVector2D Max;

	// The flag is called bIsValid here but IsValid in FBox. Reflection finds members by name, so
	// the two spellings are not interchangeable.
	UPROPERTY(EditAnywhere, BlueprintReadWrite, SaveGame)
	uint8 bIsValid;
};

USTRUCT(noexport, BlueprintType)
struct FBoxSphereBounds
{
	UPROPERTY(EditAnywhere, BlueprintReadWrite, SaveGame)
	FVector Origin;

	// Half the size of the box, measured from Origin: an Origin.X of 10 with a BoxExtent.X of 4
	// covers 6 to 14.
	UPROPERTY(EditAnywhere, BlueprintReadWrite, SaveGame)
	FVector BoxExtent;

	UPROPERTY(EditAnywhere, BlueprintReadWrite, SaveGame)
	double SphereRadius;
};

USTRUCT(noexport, BlueprintType)
struct FColor
{
	// The order is blue, green, red, alpha, unlike FLinearColor. Opaque orange with R = 255, G =
	// 128 and B = 0 lies in memory as the bytes 0, 128, 255, 255.
	UPROPERTY(EditAnywhere, BlueprintReadWrite, SaveGame)
	uint8 B;

	UPROPERTY(EditAnywhere, BlueprintReadWrite, SaveGame)
	uint8 G;

	UPROPERTY(EditAnywhere, BlueprintReadWrite, SaveGame)
	uint8 R;

	UPROPERTY(EditAnywhere, BlueprintReadWrite, SaveGame)
	uint8 A;
};

USTRUCT(noexport, BlueprintType)
struct FLinearColor
{
	UPROPERTY(EditAnywhere, BlueprintReadWrite, SaveGame)
	float R;

	UPROPERTY(EditAnywhere, BlueprintReadWrite, SaveGame)
	float G;

	UPROPERTY(EditAnywhere, BlueprintReadWrite, SaveGame)
	float B;

	UPROPERTY(EditAnywhere, BlueprintReadWrite, SaveGame)
	float A;
};

USTRUCT(noexport, BlueprintType)
struct FFloatInterval
{
	UPROPERTY(EditAnywhere, BlueprintReadWrite, SaveGame)
	float Min;

	UPROPERTY(EditAnywhere, BlueprintReadWrite, SaveGame)
	float Max;
};

USTRUCT(noexport, BlueprintType)
struct FInt32Interval
{
	UPROPERTY(EditAnywhere, BlueprintReadWrite, SaveGame)
	int32 Min;

	UPROPERTY(EditAnywhere, BlueprintReadWrite, SaveGame)
	int32 Max;
};

USTRUCT(noexport, BlueprintType)
struct FRandomStream
{};

USTRUCT(noexport, BlueprintType)
struct FFrameNumber
{
	UPROPERTY(EditAnywhere, BlueprintReadWrite, SaveGame)
	int32 Value;
};

USTRUCT(noexport, BlueprintType)
struct FFrameTime
{
	UPROPERTY(EditAnywhere, BlueprintReadWrite, SaveGame)
	FFrameNumber FrameNumber;

	// The fraction of a frame past FrameNumber, from 0 up to but not including 1. Frame 10 with a
	// SubFrame of 0.25 stands for 10.25.
	UPROPERTY(EditAnywhere, BlueprintReadWrite, SaveGame)
	float SubFrame;
};

// Four 32-bit words make up the 128-bit id. A GUID whose words are all 0 is the invalid one.
USTRUCT(noexport, BlueprintType)
struct FGuid
{
	UPROPERTY(EditAnywhere, BlueprintReadWrite, SaveGame)
	uint32 A;

	UPROPERTY(EditAnywhere, BlueprintReadWrite, SaveGame)
	uint32 B;

	UPROPERTY(EditAnywhere, BlueprintReadWrite, SaveGame)
	uint32 C;

	UPROPERTY(EditAnywhere, BlueprintReadWrite, SaveGame)
	uint32 D;
};

// With no members listed, reflection cannot reach the value piece by piece. Saving, comparing and
// text conversion go through the traits above, and FTimespan works the same way.
USTRUCT(noexport, BlueprintType)
struct FDateTime
{};

USTRUCT(noexport, BlueprintType)
struct FTimespan
{};

USTRUCT(noexport, BlueprintType)
struct FTopLevelAssetPath
{
	UPROPERTY(EditAnywhere, BlueprintReadWrite, SaveGame)
	FName PackageName;

	UPROPERTY(EditAnywhere, BlueprintReadWrite, SaveGame)
	FName AssetName;
};

// The empty body hides the parts of the path from reflection, so they are not exposed as separate
// properties. FTopLevelAssetPath differs: it lists both of its names.
USTRUCT(noexport, BlueprintType)
struct FSoftObjectPath
{};

USTRUCT(noexport, BlueprintType)
struct FSoftClassPath
{};

#endif
