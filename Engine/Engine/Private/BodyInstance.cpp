/*
 * Holds the collision settings of one body and moves the component that owns it. The settings come
 * from a named profile or are set one by one, and a setter that departs from the profile marks the
 * body as custom. The body stores no transform: it is read from the owner's socket, and moving the
 * body means moving the whole component.
 */
#include "PhysicsEngine/BodyInstance.h"

#include "Components/SkinnedMeshComponent.h"
#include "Engine/CollisionProfile.h"
#include "PhysicalMaterials/PhysicalMaterial.h"
#include "SpatialScene.h"
#include UE_INLINE_GENERATED_CPP_BY_NAME(BodyInstance)

FSpatialResponses UE::Space::ToSpatial(const FCollisionResponseContainer& Responses)
{
	FSpatialResponses Result;
	for (uint8 Channel = 0; Channel < 32; ++Channel)
	{
		// Anything above ECR_Block counts as a block. The cast needs both enums to number their
		// responses alike.
		Result.Set(Channel, static_cast<ESpatialResponse>(FMath::Min<uint8>(Responses.EnumArray[Channel], ECR_Block)));
	}
	return Result;
}

void FBodyInstance::SetCollisionProfileName(FName InCollisionProfileName)
{
	CollisionProfileName = InCollisionProfileName;
	LoadProfileData();
}

FName FBodyInstance::GetCollisionProfileName() const
{
	return CollisionProfileName.IsNone() ? UCollisionProfile::CustomCollisionProfileName : CollisionProfileName;
}

void FBodyInstance::LoadProfileData()
{
	// Without a profile, or with the custom one, the present settings are the body's own and must
	// stay.
	if (CollisionProfileName.IsNone() || CollisionProfileName == UCollisionProfile::CustomCollisionProfileName)
	{
		return;
	}
	if (const FCollisionResponseTemplate* Profile = UCollisionProfile::Get()->FindProfile(CollisionProfileName))
	{
		CollisionEnabled = Profile->CollisionEnabled;
		ObjectType = Profile->ObjectType;
		ResponseToChannels = Profile->ResponseToChannels;
	}
	else
	{
		// An unknown name leaves the settings as they were and is logged once per name, however
		// many bodies use it.
		static TSet<FName> Told;
		if (!Told.Contains(CollisionProfileName))
		{
			Told.Add(CollisionProfileName);
			UE_LOG(LogTemp, Warning, TEXT("There is no collision profile \"%s\""), *CollisionProfileName.ToString());
		}
	}
}

FTransform FBodyInstance::GetUnrealWorldTransform() const
{
	return OwnerComponent.IsValid() ? OwnerComponent->GetSocketTransform(InstanceBoneName) : FTransform::Identity;
}

void FBodyInstance::SetBodyTransform(const FTransform& NewTransform, ETeleportType Teleport, bool bAutoWake)
{
	UPrimitiveComponent* const Component = OwnerComponent.Get();
	if (!Component || NewTransform.ContainsNaN())
	{
		return;
	}
	const FTransform OldTransform = GetUnrealWorldTransform();
	// The turn that takes the body from its old rotation to the new one. Applied to the whole
	// component, it keeps the body's place within it. With the component at the origin and the
	// body at (10,0,0), a move to (20,0,0) with 90 degrees of yaw turns the offset (-10,0,0) into
	// (0,-10,0), so the component goes to (20,-10,0). The scale of NewTransform is not used.
	const FQuat Turn = NewTransform.GetRotation() * OldTransform.GetRotation().Inverse();
	const FVector Location = NewTransform.GetLocation() + Turn.RotateVector(Component->GetComponentLocation() - OldTransform.GetLocation());
	Component->SetWorldLocationAndRotation(Location, Turn * Component->GetComponentQuat(), false, nullptr, Teleport);
	if (bAutoWake)
	{
		Component->WakeRigidBody();
	}
}

// Without this, the next LoadProfileData would overwrite the single settings with those of the
// profile.
void FBodyInstance::LeaveProfile() { CollisionProfileName = UCollisionProfile::CustomCollisionProfileName; }

void FBodyInstance::SetCollisionEnabled(ECollisionEnabled::Type NewType)
{
	if (CollisionEnabled != NewType)
	{
		CollisionEnabled = NewType;
		LeaveProfile();
	}
}

void FBodyInstance::SetObjectType(ECollisionChannel Channel)
{
	ObjectType = Channel;
	LeaveProfile();
}

bool FBodyInstance::SetResponseToChannel(ECollisionChannel Channel, ECollisionResponse NewResponse)
{
	const bool bChanged = ResponseToChannels.SetResponse(Channel, NewResponse);
	if (bChanged)
	{
		LeaveProfile();
	}
	return bChanged;
}

bool FBodyInstance::SetResponseToAllChannels(ECollisionResponse NewResponse)
{
	const bool bChanged = ResponseToChannels.SetAllChannels(NewResponse);
	if (bChanged)
	{
		LeaveProfile();
		// Only a body with a bone name passes the change on to its mesh: ignoring all channels
		// turns that bone's collision off, any other response turns it on.
		if (USkinnedMeshComponent* const Mesh = InstanceBoneName.IsNone() ? nullptr : Cast<USkinnedMeshComponent>(OwnerComponent.Get()))
		{
			Mesh->SetBoneCollision(InstanceBoneName, NewResponse != ECR_Ignore);
		}
	}
	return bChanged;
}
