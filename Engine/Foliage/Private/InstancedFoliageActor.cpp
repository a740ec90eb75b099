/*
 * Turns the patches of a foliage actor into instanced mesh components when it is loaded. PostLoad
 * draws the transforms of each patch from its seed and hands them to AddFoliage, which keeps one
 * component for each foliage type in FoliageInfos. That map is transient, so it is filled anew
 * from the patches on each load.
 */
#include "InstancedFoliageActor.h"

#include "Engine/CollisionProfile.h"
#include "Engine/StaticMesh.h"
#include "FoliageInstancedStaticMeshComponent.h"
#include "FoliageType_InstancedStaticMesh.h"
#include "Math/RandomStream.h"

UFoliageType::UFoliageType(const FObjectInitializer& ObjectInitializer)
	: Super(ObjectInitializer)
{
	BodyInstance.SetCollisionProfileName(UCollisionProfile::NoCollision_ProfileName);
}

UFoliageType_InstancedStaticMesh::UFoliageType_InstancedStaticMesh(const FObjectInitializer& ObjectInitializer)
	: Super(ObjectInitializer)
	, ComponentClass(UFoliageInstancedStaticMeshComponent::StaticClass())
{}

UObject* UFoliageType_InstancedStaticMesh::GetSource() const { return Mesh; }

AInstancedFoliageActor::AInstancedFoliageActor(const FObjectInitializer& ObjectInitializer)
	: Super(ObjectInitializer)
{
	RootComponent = CreateDefaultSubobject<USceneComponent>(TEXT("RootComponent"));
	RootComponent->Mobility = EComponentMobility::Static;
}

// The cast only lets the pointer serve as a key. The result points into the map, so adding another
// kind may invalidate it.
FFoliageInfo* AInstancedFoliageActor::FindInfo(const UFoliageType* InType) { return FoliageInfos.Find(const_cast<UFoliageType*>(InType)); }

bool AInstancedFoliageActor::ForEachFoliageInfo(TFunctionRef<bool(UFoliageType* FoliageType, FFoliageInfo& FoliageInfo)> InOperation)
{
	for (TPair<TObjectPtr<UFoliageType>, FFoliageInfo>& Entry : FoliageInfos)
	{
		if (!InOperation(Entry.Key, Entry.Value))
		{
			return false;
		}
	}
	// True means that no call stopped the loop, which includes an actor without foliage.
	return true;
}

UHierarchicalInstancedStaticMeshComponent* AInstancedFoliageActor::AddFoliage(UFoliageType_InstancedStaticMesh& Type, const TArray<FTransform>& Transforms)
{
	FFoliageInfo& Info = FoliageInfos.FindOrAdd(&Type);
	const bool bIsNew = !Info.Component;
	if (bIsNew)
	{
		// A type whose class was cleared falls back to the default component.
		UClass* const Class = Type.ComponentClass ? *Type.ComponentClass : UFoliageInstancedStaticMeshComponent::StaticClass();
		Info.Component = NewObject<UHierarchicalInstancedStaticMeshComponent>(this, Class, Type.GetFName(), GetFlags() & RF_WasLoaded);
		Info.Component->Mobility = EComponentMobility::Static;
		Info.Component->BodyInstance = Type.BodyInstance;
		Info.Component->BodyInstance.LoadProfileData(); // Content may have set only the name of the profile.
		Info.Component->SetStaticMesh(Type.Mesh);
		for (int32 Index = 0; Index < Type.OverrideMaterials.Num(); ++Index)
		{
			Info.Component->SetMaterial(Index, Type.OverrideMaterials[Index]);
		}
		Info.Component->SetupAttachment(RootComponent);
	}
	Info.Component->AddInstances(Transforms, false);
	// Registration waits until the mesh, materials and instances are set. If the root is not
	// registered yet, the component is left to be registered with the actor's others.
	if (bIsNew && RootComponent->IsRegistered())
	{
		Info.Component->RegisterComponent();
	}
	return Info.Component;
}

void AInstancedFoliageActor::PostLoad()
{
	Super::PostLoad();
	for (const FFoliagePatch& Patch : Patches)
	{
		if (!Patch.Type)
		{
			continue; // The error was logged when the map was read.
		}
		TArray<FTransform> Transforms;
		// A negative count reserves nothing and skips the loop, but AddFoliage still creates the
		// component.
		Transforms.Reserve(FMath::Max(Patch.Num, 0));
		FRandomStream Random(Patch.Seed);
		// Each instance takes four draws in the order X, Y, yaw, scale. Adding, dropping or
		// swapping one changes the locations that a seed gives. For X, a fraction of 0.75 with a
		// centre of 0 and an extent of 12000 gives 0.5 * 12000 = 6000.
		for (int32 Index = 0; Index < Patch.Num; ++Index)
		{
			// Games identify an instance by its location. Whole numbers stay exact when they are transformed.
			const double X = FMath::RoundToDouble(Patch.Center.X + (Random.GetFraction() * 2.0 - 1.0) * Patch.Extent.X);
			const double Y = FMath::RoundToDouble(Patch.Center.Y + (Random.GetFraction() * 2.0 - 1.0) * Patch.Extent.Y);
			const double Yaw = Random.GetFraction() * 360.0;
			const double Scale = FMath::Lerp(Patch.Scale.X, Patch.Scale.Y, double(Random.GetFraction()));
			Transforms.Emplace(FRotator(0, Yaw, 0), FVector(X, Y, Patch.Center.Z), FVector(Scale));
		}
		AddFoliage(*Patch.Type, Transforms);
	}
}

#include UE_INLINE_GENERATED_CPP_BY_NAME(FoliageInstancedStaticMeshComponent)
#include UE_INLINE_GENERATED_CPP_BY_NAME(FoliageType)
#include UE_INLINE_GENERATED_CPP_BY_NAME(FoliageType_InstancedStaticMesh)
#include UE_INLINE_GENERATED_CPP_BY_NAME(InstancedFoliage)
#include UE_INLINE_GENERATED_CPP_BY_NAME(InstancedFoliageActor)
