/*
 * Gives a component its mesh and materials, and answers questions about bounds, collision, sockets
 * and slots by passing them on to the mesh. Materials set on the component take precedence over
 * those of the mesh. A new mesh arrives through SetStaticMesh or by replication, and both ways end
 * in MeshChanged, which renews bounds and collision. The mesh may be null, and the queries then
 * return empty results.
 */
#include "Components/StaticMeshComponent.h"

#include "Engine/CollisionProfile.h"
#include "Engine/StaticMesh.h"
#include "Engine/StaticMeshSocket.h"
#include "GameFramework/Actor.h"
#include "Materials/MaterialInstanceDynamic.h"
#include "Net/UnrealNetwork.h"
#include "PhysicalMaterials/PhysicalMaterial.h"

// ---------------------------------------------------------------------------------------------------------------------
// Any mesh

UMeshComponent::UMeshComponent(const FObjectInitializer& ObjectInitializer)
	: Super(ObjectInitializer)
{}

TArray<UMaterialInterface*> UMeshComponent::GetMaterials() const
{
	TArray<UMaterialInterface*> Result;
	for (int32 Index = 0; Index < GetNumMaterials(); ++Index)
	{
		// The position in the result is the slot index, so slots without a material stay in it as
		// null.
		Result.Add(GetMaterial(Index));
	}
	return Result;
}

void UMeshComponent::SetMaterial(int32 ElementIndex, UMaterialInterface* Material)
{
	// Keeps a wrong index from growing the array without limit. Negative ones are ignored as well,
	// which is why SetMaterialByName does nothing when the lookup gives INDEX_NONE.
	constexpr int32 MaxMaterials = 256;
	if (ElementIndex >= 0 && ElementIndex < MaxMaterials)
	{
		if (ElementIndex >= OverrideMaterials.Num())
		{
			// Setting slot 3 first makes room for four entries. The ones before it stay null, and
			// GetMaterial uses the material of the mesh for those.
			OverrideMaterials.SetNum(ElementIndex + 1);
		}
		OverrideMaterials[ElementIndex] = Material;
	}
}

void UMeshComponent::SetMaterialByName(FName MaterialSlotName, UMaterialInterface* Material) { SetMaterial(GetMaterialIndex(MaterialSlotName), Material); }

void UMeshComponent::SetScalarParameterValueOnMaterials(const FName ParameterName, const float ParameterValue)
{
	for (int32 Index = 0; Index < GetNumMaterials(); ++Index)
	{
		// The value is set on an instance that belongs to this component, so others with the same
		// material keep theirs. A slot that yields no instance is skipped.
		if (UMaterialInstanceDynamic* const Instance = CreateDynamicMaterialInstance(Index))
		{
			Instance->SetScalarParameterValue(ParameterName, ParameterValue);
		}
	}
}

void UMeshComponent::SetVectorParameterValueOnMaterials(const FName ParameterName, const FVector ParameterValue)
{
	// X, Y and Z become red, green and blue, and alpha keeps its default of 1.
	const FLinearColor Color(static_cast<float>(ParameterValue.X), static_cast<float>(ParameterValue.Y), static_cast<float>(ParameterValue.Z));
	for (int32 Index = 0; Index < GetNumMaterials(); ++Index)
	{
		if (UMaterialInstanceDynamic* const Instance = CreateDynamicMaterialInstance(Index))
		{
			Instance->SetVectorParameterValue(ParameterName, Color);
		}
	}
}

// ---------------------------------------------------------------------------------------------------------------------
// Static mesh

UStaticMeshComponent::UStaticMeshComponent(const FObjectInitializer& ObjectInitializer)
	: Super(ObjectInitializer)
	, bUseDefaultCollision(false)
	, bEvaluateWorldPositionOffset(true)
	, bDisallowNanite(false)
{
	CastShadow = true;
}

bool UStaticMeshComponent::SetStaticMesh(UStaticMesh* NewMesh)
{
	const AActor* Owner = GetOwner();
	// The same mesh also returns false, so no update is made for it. The lock on static components
	// needs all of its conditions: before the owner begins play, or while unregistered, the mesh
	// can still be set.
	if (NewMesh == StaticMesh || (Mobility == EComponentMobility::Static && HasBeenCreated() && Owner && Owner->HasActorBegunPlay() && IsRegistered()))
	{
		return false; // a component that cannot move keeps its mesh while the game runs
	}
	StaticMesh = NewMesh;
	MeshChanged();
	return true;
}

void UStaticMeshComponent::MeshChanged()
{
	// An unregistered component only stores the mesh, without touching bounds or collision.
	if (IsRegistered())
	{
		UpdateBounds();
		CollisionChanged(true);
	}
}

void UStaticMeshComponent::OnRep_StaticMesh(UStaticMesh* OldStaticMesh)
{
	// StaticMesh already holds the new value here. SetStaticMesh would therefore see the same mesh
	// and return early, so the update is called directly.
	if (OldStaticMesh != StaticMesh)
	{
		MeshChanged();
	}
}

void UStaticMeshComponent::GetLifetimeReplicatedProps(TArray<FLifetimeProperty>& OutLifetimeProps) const
{
	Super::GetLifetimeReplicatedProps(OutLifetimeProps);
	DOREPLIFETIME(UStaticMeshComponent, StaticMesh);
}

void UStaticMeshComponent::GetLocalBounds(FVector& Min, FVector& Max) const
{
	// Without a mesh both corners are zero, so the caller always gets defined values.
	const FBox Box = StaticMesh ? StaticMesh->GetBoundingBox() : FBox(FVector::ZeroVector, FVector::ZeroVector);
	Min = Box.Min;
	Max = Box.Max;
}

int32 UStaticMeshComponent::GetNumMaterials() const { return StaticMesh ? StaticMesh->GetStaticMaterials().Num() : 0; }

UMaterialInterface* UStaticMeshComponent::GetMaterial(int32 MaterialIndex) const
{
	UMaterialInterface* Override = Super::GetMaterial(MaterialIndex);
	// The component's own material comes first, then that of the mesh.
	return Override ? Override : StaticMesh ? StaticMesh->GetMaterial(MaterialIndex) : nullptr;
}

int32 UStaticMeshComponent::GetMaterialIndex(FName MaterialSlotName) const { return StaticMesh ? StaticMesh->GetMaterialIndex(MaterialSlotName) : INDEX_NONE; }

UBodySetup* UStaticMeshComponent::GetBodySetup() { return StaticMesh ? StaticMesh->GetBodySetup() : nullptr; }

UPhysicalMaterial* UStaticMeshComponent::GetPhysicalMaterial() const
{
	// A physical material found by the base class wins over the one in the body setup of the mesh.
	UPhysicalMaterial* Own = Super::GetPhysicalMaterial();
	const UBodySetup* Setup = StaticMesh ? StaticMesh->GetBodySetup() : nullptr;
	return Own ? Own : Setup ? Setup->GetPhysMaterial() : nullptr;
}

bool UStaticMeshComponent::DoesSocketExist(FName InSocketName) const { return StaticMesh && StaticMesh->FindSocket(InSocketName); }

TArray<FName> UStaticMeshComponent::GetAllSocketNames() const
{
	TArray<FName> Result;
	if (StaticMesh)
	{
		for (const TObjectPtr<UStaticMeshSocket>& Socket : StaticMesh->Sockets)
		{
			if (Socket)
			{
				Result.Add(Socket->SocketName);
			}
		}
	}
	return Result;
}

FTransform UStaticMeshComponent::GetSocketTransform(FName InSocketName, ERelativeTransformSpace TransformSpace) const
{
	const UStaticMeshSocket* Socket = StaticMesh ? StaticMesh->FindSocket(InSocketName) : nullptr;
	if (!Socket)
	{
		// The name is no socket of the mesh, so the base class decides what to return.
		return Super::GetSocketTransform(InSocketName, TransformSpace);
	}
	const FTransform Local = Socket->GetLocalTransform();
	switch (TransformSpace)
	{
	case RTS_World: return Local * GetComponentTransform();
	// Goes through the world to get from component to actor space, which works however deep the
	// component is attached. Without an owner the transform stays relative to the component, as it
	// does for the remaining spaces.
	case RTS_Actor: return GetOwner() ? (Local * GetComponentTransform()).GetRelativeTransform(GetOwner()->GetTransform()) : Local;
	default: return Local;
	}
}

FBoxSphereBounds UStaticMeshComponent::CalcBounds(const FTransform& LocalToWorld) const
{
	// Without a mesh the bounds shrink to a point at the component, instead of lying at the world
	// origin.
	return StaticMesh ? StaticMesh->GetBounds().TransformBy(LocalToWorld) : FBoxSphereBounds(LocalToWorld.GetLocation(), FVector::ZeroVector, 0.0);
}

TSharedPtr<const FCollisionGeometry> UStaticMeshComponent::GetCollisionGeometry() const { return StaticMesh ? StaticMesh->GetCollisionGeometry() : nullptr; }

#include UE_INLINE_GENERATED_CPP_BY_NAME(MeshComponent)
#include UE_INLINE_GENERATED_CPP_BY_NAME(StaticMeshComponent)
