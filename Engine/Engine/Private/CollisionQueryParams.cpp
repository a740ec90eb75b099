/*
 * Fills in the parameters of collision queries and the records of their results. The query
 * parameters gather actors and components to ignore, and the object parameters hold a mask of
 * channels taken from the collision profile. The AddIgnoredActors overloads all go through
 * AddIgnoredActor, where null entries and duplicates are dropped.
 */
#include "CollisionQueryParams.h"

#include "Components/PrimitiveComponent.h"
#include "Engine/CollisionProfile.h"
#include "Engine/OverlapInfo.h"
#include "GameFramework/Actor.h"

FCollisionQueryParams FCollisionQueryParams::DefaultQueryParam;
FComponentQueryParams FComponentQueryParams::DefaultComponentQueryParams;
FCollisionResponseParams FCollisionResponseParams::DefaultResponseParam;
FCollisionObjectQueryParams FCollisionObjectQueryParams::DefaultObjectQueryParam;

FCollisionQueryParams::FCollisionQueryParams(FName InTraceTag, bool bInTraceComplex, const AActor* InIgnoreActor)
	: TraceTag(InTraceTag)
	, bTraceComplex(bInTraceComplex)
{
	// Accepts null, so a query without an actor to ignore needs no special case; OwnerTag then
	// keeps its default.
	AddIgnoredActor(InIgnoreActor);
	if (InIgnoreActor)
	{
		OwnerTag = InIgnoreActor->GetFName();
	}
}

void FCollisionQueryParams::AddIgnoredActor(const AActor* Actor)
{
	if (Actor)
	{
		// Stores the id instead of a pointer, so the list neither keeps the actor alive nor reads
		// it later.
		IgnoreActors.AddUnique(Actor->GetUniqueID());
	}
}

void FCollisionQueryParams::AddIgnoredActors(const TArray<AActor*>& Actors)
{
	for (const AActor* Actor : Actors)
	{
		AddIgnoredActor(Actor);
	}
}

void FCollisionQueryParams::AddIgnoredActors(const TArray<const AActor*>& Actors)
{
	for (const AActor* Actor : Actors)
	{
		AddIgnoredActor(Actor);
	}
}

void FCollisionQueryParams::AddIgnoredActors(const TArray<TWeakObjectPtr<AActor>>& Actors)
{
	for (const TWeakObjectPtr<AActor>& Actor : Actors)
	{
		// Get returns null for an actor that has been destroyed, and such an entry is skipped.
		AddIgnoredActor(Actor.Get());
	}
}

void FCollisionQueryParams::AddIgnoredComponent(const UPrimitiveComponent* Component)
{
	if (Component)
	{
		IgnoreComponents.AddUnique(Component->GetUniqueID());
	}
}

FCollisionObjectQueryParams::FCollisionObjectQueryParams(const TArray<TEnumAsByte<EObjectTypeQuery>>& ObjectTypes)
{
	for (const TEnumAsByte<EObjectTypeQuery>& Type : ObjectTypes)
	{
		const ECollisionChannel Channel = UEngineTypes::ConvertToCollisionChannel(Type.GetValue());
		// An object type that is not configured converts to ECC_MAX and must not become a bit in
		// the mask.
		if (IsValidObjectQuery(Channel))
		{
			AddObjectTypesToQuery(Channel);
		}
	}
}

FCollisionObjectQueryParams::FCollisionObjectQueryParams(InitType QueryType)
{
	const uint32 Static = UCollisionProfile::Get()->GetStaticObjectTypes();
	// The dynamic mask is the complement of the static one: if the static mask is 0x1, it is
	// 0xFFFFFFFE. It thus has a bit for each channel that is not marked static.
	ObjectTypesToQuery = static_cast<int32>(QueryType == AllObjects ? 0xFFFFFFFFu : QueryType == AllStaticObjects ? Static : ~Static);
}

FOverlapInfo::FOverlapInfo(UPrimitiveComponent* InComponent, int32 InBodyIndex)
{
	if (InComponent)
	{
		// The owner is read from the component, so without a component the handle keeps its
		// default.
		OverlapInfo.HitObjectHandle = InComponent->GetOwner();
	}
	OverlapInfo.Component = InComponent;
	OverlapInfo.Item = InBodyIndex;
}

FHitResult::FHitResult(AActor* InActor, UPrimitiveComponent* InComponent, const FVector& HitLoc, const FVector& HitNorm)
	: FHitResult()
{
	// No sweep is behind this result, so the location of the shape and the point of impact are the
	// same, as are both normals.
	Location = ImpactPoint = HitLoc;
	Normal = ImpactNormal = HitNorm;
	HitObjectHandle = InActor;
	Component = InComponent;
}

FHitResult FHitResult::GetReversedHit(const FHitResult& Hit)
{
	FHitResult Result = Hit;
	Result.Normal = -Hit.Normal;
	Result.ImpactNormal = -Hit.ImpactNormal;
	// The swapped fields are read from Hit, because Result is already being overwritten. The
	// actor, the component and the locations stay as they are in Hit.
	Result.Item = Hit.MyItem;
	Result.MyItem = Hit.Item;
	Result.BoneName = Hit.MyBoneName;
	Result.MyBoneName = Hit.BoneName;
	return Result;
}
