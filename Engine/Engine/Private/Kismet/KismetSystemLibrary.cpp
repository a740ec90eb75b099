#include "Kismet/KismetSystemLibrary.h"

#include "Engine/OverlapResult.h"
#include "Engine/World.h"
#include "GameFramework/Actor.h"

static bool OverlapActors(const UObject* WorldContext, const FVector& Place, const FCollisionShape& Shape,
	const TArray<TEnumAsByte<EObjectTypeQuery>>& ObjectTypes, const UClass* ClassFilter, const TArray<AActor*>& ActorsToIgnore, TArray<AActor*>& OutActors)
{
	OutActors.Empty();
	const UWorld* World = WorldContext ? WorldContext->GetWorld() : nullptr;
	if (!World)
	{
		return false;
	}
	FCollisionQueryParams Params(SCENE_QUERY_STAT(OverlapActors), false);
	Params.AddIgnoredActors(ActorsToIgnore);
	TArray<FOverlapResult> Overlaps;
	World->OverlapMultiByObjectType(Overlaps, Place, FQuat::Identity, FCollisionObjectQueryParams(ObjectTypes), Shape, Params);
	for (const FOverlapResult& Overlap : Overlaps)
	{
		AActor* Actor = Overlap.GetActor();
		if (Actor && (!ClassFilter || Actor->IsA(ClassFilter)))
		{
			OutActors.AddUnique(Actor);
		}
	}
	return OutActors.Num() > 0;
}

bool UKismetSystemLibrary::SphereOverlapActors(const UObject* WorldContextObject, const FVector SpherePos, float SphereRadius,
	const TArray<TEnumAsByte<EObjectTypeQuery>>& ObjectTypes, UClass* ActorClassFilter, const TArray<AActor*>& ActorsToIgnore, TArray<AActor*>& OutActors)
{
	return OverlapActors(WorldContextObject, SpherePos, FCollisionShape::MakeSphere(SphereRadius), ObjectTypes, ActorClassFilter, ActorsToIgnore, OutActors);
}

bool UKismetSystemLibrary::BoxOverlapActors(const UObject* WorldContextObject, const FVector BoxPos, FVector BoxExtent,
	const TArray<TEnumAsByte<EObjectTypeQuery>>& ObjectTypes, UClass* ActorClassFilter, const TArray<AActor*>& ActorsToIgnore, TArray<AActor*>& OutActors)
{
	return OverlapActors(WorldContextObject, BoxPos, FCollisionShape::MakeBox(BoxExtent), ObjectTypes, ActorClassFilter, ActorsToIgnore, OutActors);
}

bool UKismetSystemLibrary::CapsuleOverlapActors(const UObject* WorldContextObject, const FVector CapsulePos, float Radius, float HalfHeight,
	const TArray<TEnumAsByte<EObjectTypeQuery>>& ObjectTypes, UClass* ActorClassFilter, const TArray<AActor*>& ActorsToIgnore, TArray<AActor*>& OutActors)
{
	return OverlapActors(
		WorldContextObject, CapsulePos, FCollisionShape::MakeCapsule(Radius, HalfHeight), ObjectTypes, ActorClassFilter, ActorsToIgnore, OutActors);
}

static TArray<FIntPoint> SupportedFullscreenResolutions;

bool UKismetSystemLibrary::GetSupportedFullscreenResolutions(TArray<FIntPoint>& Resolutions)
{
	Resolutions = SupportedFullscreenResolutions;
	return !Resolutions.IsEmpty();
}

void UKismetSystemLibrary::SetSupportedFullscreenResolutions(const TArray<FIntPoint>& Resolutions) { SupportedFullscreenResolutions = Resolutions; }

#include UE_INLINE_GENERATED_CPP_BY_NAME(KismetSystemLibrary)
