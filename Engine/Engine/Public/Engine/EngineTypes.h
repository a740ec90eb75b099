/*
 * Supplies the enums and small value structs in which collision, attachment, movement, replication
 * and damage are described. They are mainly data: a collision channel is an index into the bytes
 * of FCollisionResponseContainer, UEngineTypes turns object and trace types into such channels,
 * and FWalkableSlopeOverride turns one floor limit into another. Attachment rules can be converted
 * to detachment rules by a constructor. Enumerators without a written value are numbered by
 * position, so inserting one shifts the value of those after it.
 */
#pragma once

#include "CoreMinimal.h"
#include "Engine/EngineBaseTypes.h"
#include "Engine/TimerHandle.h"
#include "UObject/Object.h"
#include "UObject/ObjectMacros.h"
#include "Templates/SubclassOf.h"
#include "EngineTypes.generated.h"

class AActor;
class AController;
class UDamageType;
class UPhysicalMaterial;
class UPrimitiveComponent;
class USceneComponent;
struct FHitResult;

// The namespace keeps short names such as Destroyed and Quit out of the enclosing scope. The type
// itself is written EEndPlayReason::Type.
UENUM(BlueprintType)
namespace EEndPlayReason
{
	enum Type : int
	{
		Destroyed, // the actor was destroyed by a call of Destroy
		LevelTransition, // Its world is being replaced by the next one.
		EndPlayInEditor,
		RemovedFromWorld, // its level was streamed out
		Quit, // the process is ending
	};
}

/** Which field of view stays the same when a window changes its proportions. */
UENUM(BlueprintType)
enum EAspectRatioAxisConstraint : int
{
	AspectRatio_MaintainYFOV,
	AspectRatio_MaintainXFOV,
	AspectRatio_MajorAxisFOV,
	AspectRatio_MAX,
};

// The values rise with control over the actor, so a test such as Role < ROLE_Authority finds the
// copies that are not authoritative.
UENUM(BlueprintType)
enum ENetRole : int
{
	ROLE_None,
	ROLE_SimulatedProxy,
	ROLE_AutonomousProxy,
	ROLE_Authority,
	ROLE_MAX,
};

// The order matters: the states after DORM_Awake are the dormant ones, so a comparison with
// DORM_Awake can separate the two groups.
UENUM(BlueprintType)
enum ENetDormancy : int
{
	DORM_Never,
	DORM_Awake,
	DORM_DormantAll,
	DORM_DormantPartial,
	DORM_Initial, // Dormant from the start; only for actors placed in a level.
	DORM_MAX,
};

// Disabled takes 0, so a player's index is the value minus one: Player3 has the value 4.
UENUM(BlueprintType)
enum class EAutoReceiveInput : uint8
{
	Disabled,
	Player0,
	Player1,
	Player2,
	Player3,
	Player4,
	Player5,
	Player6,
	Player7,
};

UENUM(BlueprintType)
enum class EAutoPossessAI : uint8
{
	Disabled,
	PlacedInWorld,
	Spawned,
	PlacedInWorldOrSpawned,
};

// Ordered from least to most freedom to move: Static is 0 and Movable is 2.
UENUM(BlueprintType)
namespace EComponentMobility
{
	enum Type : int
	{
		Static,
		Stationary,
		Movable,
	};
}

UENUM(BlueprintType)
enum class EComponentCreationMethod : uint8
{
	Native, // created in a constructor
	SimpleConstructionScript, // created from the construction nodes of a content class
	UserConstructionScript,
	Instance, // created at run time
};

UENUM(BlueprintType)
enum ERelativeTransformSpace : int
{
	RTS_World,
	RTS_Actor,
	RTS_Component,
	RTS_ParentBoneSpace,
};

// KeepRelative and KeepWorld have the same numbers as in EAttachmentRule, but SnapToTarget (2) has
// no counterpart here.
UENUM(BlueprintType)
enum class EDetachmentRule : uint8
{
	KeepRelative,
	KeepWorld,
};

UENUM(BlueprintType)
enum class EAttachmentRule : uint8
{
	KeepRelative,
	KeepWorld,
	SnapToTarget,
};

// One value covers location, rotation and scale together. Use FAttachmentTransformRules where the
// three need different rules.
UENUM(BlueprintType)
namespace EAttachLocation
{
	enum Type : int
	{
		KeepRelativeOffset,
		KeepWorldPosition,
		SnapToTarget,
		SnapToTargetIncludingScale,
	};
}

UENUM(BlueprintType)
enum class ETeleportType : uint8
{
	None,
	TeleportPhysics,
	ResetPhysics,
};

// The two Adjust values differ only when no free place is found: the first spawns the actor
// regardless, the second gives up.
UENUM(BlueprintType)
enum class ESpawnActorCollisionHandlingMethod : uint8
{
	Undefined,
	AlwaysSpawn,
	AdjustIfPossibleButAlwaysSpawn,
	AdjustIfPossibleButDontSpawnIfColliding,
	DontSpawnIfColliding,
};

UENUM(BlueprintType)
enum class ESpawnActorScaleMethod : uint8
{
	OverrideRootScale,
	MultiplyWithRoot,
	SelectDefaultAtRuntime,
};

/** How a character moves. */
UENUM(BlueprintType)
enum EMovementMode : int
{
	MOVE_None,
	MOVE_Walking,
	MOVE_NavWalking,
	MOVE_Falling,
	MOVE_Swimming,
	MOVE_Flying,
	MOVE_Custom,
	MOVE_MAX UMETA(Hidden),
};

// Each flag is a separate bit, so flags can be combined: SkipPhysicsUpdate with
// PropagateFromParent gives 3. A new flag needs the next free power of two, 8.
enum class EUpdateTransformFlags : int32
{
	None = 0,
	SkipPhysicsUpdate = 1,
	PropagateFromParent = 2,
	OnlyUpdateIfUsingSocket = 4,
};
// Defines the bitwise operators for the type. An enum class has none of its own, so combining
// flags would not compile without this.
ENUM_CLASS_FLAGS(EUpdateTransformFlags)

enum EMoveComponentFlags
{
	MOVECOMP_NoFlags = 0,
	MOVECOMP_IgnoreBases = 1,
	MOVECOMP_SkipPhysicsMove = 2,
	MOVECOMP_NeverIgnoreBlockingOverlaps = 4,
	MOVECOMP_DisableBlockingOverlapDispatch = 8,
};
// A plain enum can already be combined, but the result is an integer that does not convert back
// implicitly. These operators return the enum type.
ENUM_CLASS_FLAGS(EMoveComponentFlags)

UENUM(BlueprintType)
enum ECollisionChannel : int
{
	ECC_WorldStatic,
	ECC_WorldDynamic,
	ECC_Pawn,
	ECC_Visibility,
	ECC_Camera,
	ECC_PhysicsBody,
	ECC_Vehicle,
	ECC_Destructible,
	ECC_EngineTraceChannel1,
	ECC_EngineTraceChannel2,
	ECC_EngineTraceChannel3,
	ECC_EngineTraceChannel4,
	ECC_EngineTraceChannel5,
	ECC_EngineTraceChannel6,
	// Has the value 14, so game channel N is 13 + N, and the last one, 18, is 31. That is the
	// highest index that fits the 32 entries of FCollisionResponseContainer.
	ECC_GameTraceChannel1,
	ECC_GameTraceChannel2,
	ECC_GameTraceChannel3,
	ECC_GameTraceChannel4,
	ECC_GameTraceChannel5,
	ECC_GameTraceChannel6,
	ECC_GameTraceChannel7,
	ECC_GameTraceChannel8,
	ECC_GameTraceChannel9,
	ECC_GameTraceChannel10,
	ECC_GameTraceChannel11,
	ECC_GameTraceChannel12,
	ECC_GameTraceChannel13,
	ECC_GameTraceChannel14,
	ECC_GameTraceChannel15,
	ECC_GameTraceChannel16,
	ECC_GameTraceChannel17,
	ECC_GameTraceChannel18,
	// Has the value 32, one past the last entry of a response container. SetResponse therefore
	// ignores it, and GetResponse answers ECR_Ignore.
	ECC_OverlapAll_Deprecated,
	ECC_MAX,
};

// Ordered from weakest to strongest, so the smaller of two responses is the weaker one.
UENUM(BlueprintType)
enum ECollisionResponse : int
{
	ECR_Ignore,
	ECR_Overlap,
	ECR_Block,
	ECR_MAX,
};

// By position, the combined values equal the bits of their parts: QueryAndPhysics is 3 (1 | 2) and
// QueryAndProbe is 5 (1 | 4). Reordering would break this.
UENUM(BlueprintType)
namespace ECollisionEnabled
{
	enum Type : int
	{
		NoCollision,
		QueryOnly,
		PhysicsOnly,
		QueryAndPhysics,
		ProbeOnly,
		QueryAndProbe,
	};
}

/** Responses to all channels. */
USTRUCT()
struct ENGINE_API FCollisionResponseContainer
{
	GENERATED_BODY()

	UPROPERTY()
	uint8 EnumArray[32];

	/** Starts with the configured default response of each channel. Until the configuration is read, that is to block everything. */
	FCollisionResponseContainer();
	FCollisionResponseContainer(ECollisionResponse DefaultResponse) { SetAllChannels(DefaultResponse); }

	// Returns true only if the stored byte changes, so a caller can skip follow-up work otherwise.
	// The range test stands first because && then skips the array read for channel 32 and above.
	bool SetResponse(ECollisionChannel Channel, ECollisionResponse NewResponse)
	{
		const bool bChanged = Channel < 32 && EnumArray[Channel] != NewResponse;
		if (bChanged)
		{
			EnumArray[Channel] = static_cast<uint8>(NewResponse);
		}
		return bChanged;
	}
	bool SetAllChannels(ECollisionResponse NewResponse)
	{
		bool bChanged = false;
		for (uint8& Response : EnumArray)
		{
			// Compare before overwriting, or no change would ever be seen. The |= keeps the result
			// true once a single entry has differed.
			bChanged |= Response != NewResponse;
			Response = static_cast<uint8>(NewResponse);
		}
		return bChanged;
	}
	ECollisionResponse GetResponse(ECollisionChannel Channel) const { return Channel < 32 ? static_cast<ECollisionResponse>(EnumArray[Channel]) : ECR_Ignore; }
	// Comparing raw memory is exact here because the array consists of single bytes, with no
	// padding between them.
	bool operator==(const FCollisionResponseContainer& Other) const { return FMemory::Memcmp(EnumArray, Other.EnumArray, sizeof(EnumArray)) == 0; }
};

/** The object types of the configuration, in its order. */
UENUM(BlueprintType)
enum EObjectTypeQuery : int
{
	// The values start at 0, so the number in a name is one higher than its value:
	// ObjectTypeQuery32 is 31.
	ObjectTypeQuery1,
	ObjectTypeQuery2,
	ObjectTypeQuery3,
	ObjectTypeQuery4,
	ObjectTypeQuery5,
	ObjectTypeQuery6,
	ObjectTypeQuery7,
	ObjectTypeQuery8,
	ObjectTypeQuery9,
	ObjectTypeQuery10,
	ObjectTypeQuery11,
	ObjectTypeQuery12,
	ObjectTypeQuery13,
	ObjectTypeQuery14,
	ObjectTypeQuery15,
	ObjectTypeQuery16,
	ObjectTypeQuery17,
	ObjectTypeQuery18,
	ObjectTypeQuery19,
	ObjectTypeQuery20,
	ObjectTypeQuery21,
	ObjectTypeQuery22,
	ObjectTypeQuery23,
	ObjectTypeQuery24,
	ObjectTypeQuery25,
	ObjectTypeQuery26,
	ObjectTypeQuery27,
	ObjectTypeQuery28,
	ObjectTypeQuery29,
	ObjectTypeQuery30,
	ObjectTypeQuery31,
	ObjectTypeQuery32,
	ObjectTypeQuery_MAX,
};

/** The trace channels of the configuration, in its order. */
UENUM(BlueprintType)
enum ETraceTypeQuery : int
{
	TraceTypeQuery1,
	TraceTypeQuery2,
	TraceTypeQuery3,
	TraceTypeQuery4,
	TraceTypeQuery5,
	TraceTypeQuery6,
	TraceTypeQuery7,
	TraceTypeQuery8,
	TraceTypeQuery9,
	TraceTypeQuery10,
	TraceTypeQuery11,
	TraceTypeQuery12,
	TraceTypeQuery13,
	TraceTypeQuery14,
	TraceTypeQuery15,
	TraceTypeQuery16,
	TraceTypeQuery17,
	TraceTypeQuery18,
	TraceTypeQuery19,
	TraceTypeQuery20,
	TraceTypeQuery21,
	TraceTypeQuery22,
	TraceTypeQuery23,
	TraceTypeQuery24,
	TraceTypeQuery25,
	TraceTypeQuery26,
	TraceTypeQuery27,
	TraceTypeQuery28,
	TraceTypeQuery29,
	TraceTypeQuery30,
	TraceTypeQuery31,
	TraceTypeQuery32,
	TraceTypeQuery_MAX,
};

/** Converts between collision channels and the lists of object types and trace types. */
UCLASS(abstract, config=Engine)
class ENGINE_API UEngineTypes : public UObject
{
	GENERATED_BODY()

public:
	// The overload is picked by the enum type. Equal numbers in the two lists can stand for
	// different channels, so keep the enum type and don't pass values through an integer.
	static ECollisionChannel ConvertToCollisionChannel(ETraceTypeQuery TraceType);
	static ECollisionChannel ConvertToCollisionChannel(EObjectTypeQuery ObjectType);
};

UENUM(BlueprintType)
enum EWalkableSlopeBehavior : int
{
	WalkableSlope_Default,
	WalkableSlope_Increase,
	WalkableSlope_Decrease,
	WalkableSlope_Unwalkable,
	WalkableSlope_Max,
};

/** Overrides, for one surface, the steepest slope that characters can walk on. */
USTRUCT(BlueprintType)
struct ENGINE_API FWalkableSlopeOverride
{
	GENERATED_BODY()

	UPROPERTY(EditAnywhere, BlueprintReadWrite, Category=WalkableSlopeOverride)
	TEnumAsByte<EWalkableSlopeBehavior> WalkableSlopeBehavior = WalkableSlope_Default;

	// The angle from the horizontal, in degrees. It has no effect with WalkableSlope_Default or
	// WalkableSlope_Unwalkable.
	UPROPERTY(EditAnywhere, BlueprintReadWrite, Category=WalkableSlopeOverride)
	float WalkableSlopeAngle = 0.f;

	FWalkableSlopeOverride() = default;
	FWalkableSlopeOverride(EWalkableSlopeBehavior NewSlopeBehavior, float NewSlopeAngle)
		: WalkableSlopeBehavior(NewSlopeBehavior)
		, WalkableSlopeAngle(NewSlopeAngle)
	{}
	/** Returns the smallest Z of a surface normal that is walkable with this override. */
	float ModifyWalkableFloorZ(float InWalkableFloorZ) const
	{
		// The Z of a unit normal is the cosine of the slope's angle: 1 for flat ground, 0.5 at 60
		// degrees. A smaller Z thus means a steeper slope.
		const float Z = FMath::Cos(FMath::DegreesToRadians(WalkableSlopeAngle));
		switch (WalkableSlopeBehavior)
		{
		// Can only loosen the limit. With a limit of 0.71, an angle of 60 gives 0.5, while 30
		// (about 0.87) leaves 0.71.
		case WalkableSlope_Increase: return FMath::Min(InWalkableFloorZ, Z);
		// Can only tighten the limit. With a limit of 0.71, an angle of 30 gives about 0.87, while
		// 60 leaves 0.71.
		case WalkableSlope_Decrease: return FMath::Max(InWalkableFloorZ, Z);
		// The Z of a unit normal is at most 1, so no surface reaches this limit.
		case WalkableSlope_Unwalkable: return 2.f;
		default: return InWalkableFloorZ;
		}
	}
};

/** Decides how a component's transform relative to its parent is computed when it is attached. */
struct ENGINE_API FAttachmentTransformRules
{
	// These presets are shared objects. Copy one before changing a rule, or the change reaches its
	// other users.
	static FAttachmentTransformRules KeepRelativeTransform;
	static FAttachmentTransformRules KeepWorldTransform;
	static FAttachmentTransformRules SnapToTargetNotIncludingScale;
	static FAttachmentTransformRules SnapToTargetIncludingScale;

	FAttachmentTransformRules(EAttachmentRule InRule, bool bInWeldSimulatedBodies)
		: FAttachmentTransformRules(InRule, InRule, InRule, bInWeldSimulatedBodies)
	{}
	// Lets the parts differ, for example snapping location and rotation to the parent while the
	// scale keeps its world value.
	FAttachmentTransformRules(EAttachmentRule InLocationRule, EAttachmentRule InRotationRule, EAttachmentRule InScaleRule, bool bInWeldSimulatedBodies)
		: LocationRule(InLocationRule)
		, RotationRule(InRotationRule)
		, ScaleRule(InScaleRule)
		, bWeldSimulatedBodies(bInWeldSimulatedBodies)
	{}

	EAttachmentRule LocationRule;
	EAttachmentRule RotationRule;
	EAttachmentRule ScaleRule;
	// Whether simulated physics bodies are welded to the parent's body on attachment.
	bool bWeldSimulatedBodies;
};

/** Decides what happens to a component's transform when it is detached. */
struct ENGINE_API FDetachmentTransformRules
{
	static FDetachmentTransformRules KeepRelativeTransform;
	static FDetachmentTransformRules KeepWorldTransform;

	FDetachmentTransformRules(EDetachmentRule InRule, bool bInCallModify)
		: FDetachmentTransformRules(InRule, InRule, InRule, bInCallModify)
	{}
	FDetachmentTransformRules(EDetachmentRule InLocationRule, EDetachmentRule InRotationRule, EDetachmentRule InScaleRule, bool bInCallModify)
		: LocationRule(InLocationRule)
		, RotationRule(InRotationRule)
		, ScaleRule(InScaleRule)
		, bCallModify(bInCallModify)
	{}
	// SnapToTarget has no equivalent among the detachment rules, so the conversion has to map it
	// to one of the two that exist.
	FDetachmentTransformRules(const FAttachmentTransformRules& AttachmentRules, bool bInCallModify);

	EDetachmentRule LocationRule;
	EDetachmentRule RotationRule;
	EDetachmentRule ScaleRule;
	// Whether Modify is called on the components involved, which records them for undo in the
	// editor.
	bool bCallModify;
};

/** The movement of an actor, as it replicates to clients. */
USTRUCT()
struct ENGINE_API FRepMovement
{
	GENERATED_BODY()

	UPROPERTY(Transient)
	FVector LinearVelocity = FVector::ZeroVector;

	UPROPERTY(Transient)
	FVector AngularVelocity = FVector::ZeroVector;

	UPROPERTY(Transient)
	FVector Location = FVector::ZeroVector;

	UPROPERTY(Transient)
	FRotator Rotation = FRotator::ZeroRotator;

	UPROPERTY(Transient)
	uint8 bSimulatedPhysicSleep : 1;

	UPROPERTY(Transient)
	uint8 bRepPhysics : 1;

	// Sets the two bit fields, which have no initializer at their declaration and would otherwise
	// start with undefined values.
	FRepMovement()
		: bSimulatedPhysicSleep(false)
		, bRepPhysics(false)
	{}
	// Serves both directions: the archive either saves or loads. Both sides must handle the same
	// fields in the same order.
	bool NetSerialize(FArchive& Ar, class UPackageMap* Map, bool& bOutSuccess);
	bool operator==(const FRepMovement& Other) const;
	bool operator!=(const FRepMovement& Other) const { return !(*this == Other); }
};

// Tells the reflection system to replicate the struct through NetSerialize instead of property by
// property, and to detect changes with operator==. A new field has to be handled in both functions
// to replicate reliably.
template<> struct TStructOpsTypeTraits<FRepMovement> : public TStructOpsTypeTraitsBase2<FRepMovement>
{
	enum
	{
		WithNetSerializer = true,
		WithIdenticalViaEquality = true
	};
};

/** The attachment of an actor, as it replicates to clients. */
USTRUCT()
struct FRepAttachment
{
	GENERATED_BODY()

	UPROPERTY()
	TObjectPtr<AActor> AttachParent = nullptr;

	UPROPERTY()
	FVector LocationOffset = FVector::ZeroVector;

	// Starts at zero, not at one, so it is a usable scale only after it has been filled in.
	UPROPERTY()
	FVector RelativeScale3D = FVector::ZeroVector;

	UPROPERTY()
	FRotator RotationOffset = FRotator::ZeroRotator;

	UPROPERTY()
	FName AttachSocket;

	UPROPERTY()
	TObjectPtr<USceneComponent> AttachComponent = nullptr;

	// Compares member by member, so a field added later is included automatically.
	bool operator==(const FRepAttachment&) const = default;
};

// Wraps the string in a type of its own so that the editor can offer a folder picker for it.
USTRUCT(BlueprintType)
struct FDirectoryPath
{
	GENERATED_BODY()

	UPROPERTY(EditAnywhere)
	FString Path;
};

/** Describes one instance of damage. Derived structs add a hit point or a radius. */
USTRUCT(BlueprintType)
struct ENGINE_API FDamageEvent
{
	GENERATED_BODY()

	UPROPERTY()
	TSubclassOf<UDamageType> DamageTypeClass;

	// Identifies the struct type without RTTI. A derived struct needs its own distinct value.
	static const int32 ClassID = 0;

	FDamageEvent() = default;
	explicit FDamageEvent(TSubclassOf<UDamageType> InDamageTypeClass)
		: DamageTypeClass(InDamageTypeClass)
	{}
	virtual ~FDamageEvent() = default;

	// ClassID here is that of FDamageEvent, even when called on a derived struct, because static
	// members are not virtual. Each derived struct must override this, and callers should test it
	// before casting down.
	virtual bool IsOfType(int32 InID) const { return ClassID == InID; }
	/** Gives where the damage hit, and the direction of its impulse. */
	virtual void GetBestHitInfo(const AActor* HitActor, const AActor* HitInstigator, FHitResult& OutHitInfo, FVector& OutImpulseDir) const;
};
