#pragma once

#include "Engine/EngineTypes.h"
#include "UObject/WeakObjectPtr.h"
#include "BodyInstance.generated.h"

class UPhysicalMaterial;
class UPrimitiveComponent;
struct FSpatialResponses;

namespace ERigidBodyFlags
{
	enum Type : uint8
	{
		None = 0,
		Sleeping = 1,
		NeedsUpdate = 2,
	};
}

/** The pose and the motion of a body, in world space. */
struct FRigidBodyState
{
	FVector Position = FVector::ZeroVector;
	FQuat Quaternion = FQuat::Identity;
	FVector LinVel = FVector::ZeroVector;
	FVector AngVel = FVector::ZeroVector; // In degrees per second.
	uint8 Flags = ERigidBodyFlags::None;
};

/** How a component, or one bone of it, collides and is simulated. */
USTRUCT(BlueprintType)
struct ENGINE_API FBodyInstance
{
	GENERATED_BODY()

	UPROPERTY(EditAnywhere, Category=Custom)
	FName CollisionProfileName;

	UPROPERTY(EditAnywhere, Category=Custom)
	TEnumAsByte<ECollisionChannel> ObjectType = ECC_WorldStatic;

	UPROPERTY(EditAnywhere, Category=Custom)
	TEnumAsByte<ECollisionEnabled::Type> CollisionEnabled = ECollisionEnabled::QueryAndPhysics;

	UPROPERTY(EditAnywhere, Category=Custom)
	FCollisionResponseContainer ResponseToChannels = FCollisionResponseContainer(ECR_Block);

	UPROPERTY(EditAnywhere, BlueprintReadOnly, Category=Collision)
	TObjectPtr<UPhysicalMaterial> PhysMaterialOverride = nullptr;

	UPROPERTY(EditAnywhere, BlueprintReadOnly, Category=Physics)
	FWalkableSlopeOverride WalkableSlopeOverride;

	UPROPERTY(EditAnywhere, BlueprintReadOnly, Category=Physics)
	uint8 bSimulatePhysics : 1;

	UPROPERTY(EditAnywhere, BlueprintReadOnly, Category=Physics)
	uint8 bEnableGravity : 1;

	UPROPERTY(EditAnywhere, BlueprintReadOnly, Category=Collision)
	uint8 bNotifyRigidBodyCollision : 1;

	UPROPERTY(EditAnywhere, BlueprintReadOnly, Category=Collision)
	uint8 bUseCCD : 1;

	UPROPERTY(EditAnywhere, Category=Physics)
	float LinearDamping = 0.01f;

	UPROPERTY(EditAnywhere, Category=Physics)
	float AngularDamping = 0.f;

	UPROPERTY(EditAnywhere, Category=Physics)
	bool bOverrideMass = false;

	/** The mass with bOverrideMass. Without it, the body weighs as much as its volume of water. */
	UPROPERTY(EditAnywhere, Category=Physics)
	float MassInKgOverride = 100.f;

	/** The component that the body belongs to. It is set when the component's physics state is created. */
	TWeakObjectPtr<UPrimitiveComponent> OwnerComponent;
	/** The bone that the body follows; None for the body of a whole component. */
	FName InstanceBoneName;

	FBodyInstance()
		: bSimulatePhysics(false)
		, bEnableGravity(true)
		, bNotifyRigidBodyCollision(false)
		, bUseCCD(false)
	{}

	/** Applies a collision profile. An unknown profile is logged once, and only the name changes. */
	void SetCollisionProfileName(FName InCollisionProfileName);
	FName GetCollisionProfileName() const;
	/** Reloads the values of the profile, since the configuration may have changed after they were stored. */
	void LoadProfileData();
	/** Each of these setters detaches the body from its profile, so that it has custom values from then on. */
	void SetCollisionEnabled(ECollisionEnabled::Type NewType);
	void SetObjectType(ECollisionChannel Channel);
	bool SetResponseToChannel(ECollisionChannel Channel, ECollisionResponse NewResponse);
	bool SetResponseToAllChannels(ECollisionResponse NewResponse);

	ECollisionEnabled::Type GetCollisionEnabled() const { return CollisionEnabled; }
	ECollisionChannel GetObjectType() const { return ObjectType; }
	const FCollisionResponseContainer& GetResponseToChannels() const { return ResponseToChannels; }
	void SetPhysMaterialOverride(UPhysicalMaterial* NewPhysMaterial) { PhysMaterialOverride = NewPhysMaterial; }
	const FWalkableSlopeOverride& GetWalkableSlopeOverride() const { return WalkableSlopeOverride; }
	void SetWalkableSlopeOverride(const FWalkableSlopeOverride& NewOverride, bool bNewOverideSetting = true) { WalkableSlopeOverride = NewOverride; }

	FTransform GetUnrealWorldTransform() const;
	/** Moves the body, and with it its component and the other bodies of that component. The body keeps its velocity. */
	void SetBodyTransform(const FTransform& NewTransform, ETeleportType Teleport, bool bAutoWake = true);

private:
	void LeaveProfile();
};

namespace UE::Space
{
	inline bool HasQuery(ECollisionEnabled::Type Type)
	{
		return Type == ECollisionEnabled::QueryOnly || Type == ECollisionEnabled::QueryAndPhysics || Type == ECollisionEnabled::QueryAndProbe;
	}
	inline bool HasPhysics(ECollisionEnabled::Type Type) { return Type == ECollisionEnabled::PhysicsOnly || Type == ECollisionEnabled::QueryAndPhysics; }
	ENGINE_API FSpatialResponses ToSpatial(const FCollisionResponseContainer& Responses);
}
