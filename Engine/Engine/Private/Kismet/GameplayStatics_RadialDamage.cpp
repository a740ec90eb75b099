/*
 * Deals damage to the actors around a point. An overlap with a sphere finds the components in
 * reach, a trace to each one sorts out those that are sheltered, and the remaining hits are
 * gathered by actor. Each actor then gets a single TakeDamage call with all its hits, and the
 * event carries the radii and the falloff from which the damage at a distance follows.
 */
#include "Components/PrimitiveComponent.h"
#include "Engine/DamageEvents.h"
#include "Engine/OverlapResult.h"
#include "Engine/World.h"
#include "GameFramework/Actor.h"
#include "GameFramework/DamageType.h"
#include "Kismet/GameplayStatics.h"

/** Finds where a blast meets a component. Returns false if something else is in the way. */
static bool TraceBlastTo(UPrimitiveComponent& Victim, const FVector& Origin, ECollisionChannel Channel, const FCollisionQueryParams& Params, FHitResult& OutHit)
{
	// ECC_MAX stands for no channel: nothing is traced, and nothing gives shelter. Otherwise, the
	// line ends at the centre of the bounds, so a component whose centre is covered counts as
	// sheltered even if an edge sticks out.
	if (Channel != ECC_MAX && Victim.GetWorld()->LineTraceSingleByChannel(OutHit, Origin, Victim.Bounds.Origin, Channel, Params))
	{
		return OutHit.GetComponent() == &Victim;
	}

	// The component does not block the channel itself, so the blast meets it at its location.
	const FVector Location = Victim.GetComponentLocation();
	OutHit = FHitResult(Victim.GetOwner(), &Victim, Location, (Origin - Location).GetSafeNormal());
	return true;
}

bool UGameplayStatics::ApplyRadialDamageWithFalloff(const UObject* WorldContextObject, float BaseDamage, float MinimumDamage, const FVector& Origin,
	float DamageInnerRadius, float DamageOuterRadius, float DamageFalloff, TSubclassOf<UDamageType> DamageTypeClass, const TArray<AActor*>& IgnoreActors,
	AActor* DamageCauser, AController* InstigatedByController, ECollisionChannel DamagePreventionChannel)
{
	const UWorld* const World = WorldContextObject ? WorldContextObject->GetWorld() : nullptr;
	if (!World)
	{
		return false;
	}

	// The same parameters serve the overlap and the traces. The causer and the ignored actors
	// therefore take no damage and give no shelter either.
	FCollisionQueryParams Params(SCENE_QUERY_STAT(ApplyRadialDamage), false, DamageCauser);
	Params.AddIgnoredActors(IgnoreActors);
	TArray<FOverlapResult> Overlaps;
	// Static objects are not among the victims, but the traces can still hit them as cover.
	World->OverlapMultiByObjectType(Overlaps, Origin, FQuat::Identity, FCollisionObjectQueryParams(FCollisionObjectQueryParams::AllDynamicObjects),
		FCollisionShape::MakeSphere(DamageOuterRadius), Params);

	// All victims are found first, so what the blast destroys still shelters what is behind it.
	TMap<AActor*, TArray<FHitResult>> HitsOfVictims;
	for (const FOverlapResult& Overlap : Overlaps)
	{
		AActor* const Victim = Overlap.GetActor();
		FHitResult Hit;
		if (Victim && Victim->CanBeDamaged() && TraceBlastTo(*Overlap.GetComponent(), Origin, DamagePreventionChannel, Params, Hit))
		{
			HitsOfVictims.FindOrAdd(Victim).Add(Hit);
		}
	}

	FRadialDamageEvent Event;
	Event.DamageTypeClass = DamageTypeClass ? *DamageTypeClass : UDamageType::StaticClass();
	Event.Origin = Origin;
	Event.Params = FRadialDamageParams(BaseDamage, MinimumDamage, DamageInnerRadius, DamageOuterRadius, DamageFalloff);
	for (auto& [Victim, Hits] : HitsOfVictims)
	{
		// The damage to an earlier victim may have destroyed this one.
		if (IsValid(Victim))
		{
			Event.ComponentHits = MoveTemp(Hits);
			Victim->TakeDamage(BaseDamage, Event, InstigatedByController, DamageCauser);
		}
	}
	// Tells whether the blast reached anyone, not whether anyone lost health.
	return !HitsOfVictims.IsEmpty();
}

bool UGameplayStatics::ApplyRadialDamage(const UObject* WorldContextObject, float BaseDamage, const FVector& Origin, float DamageRadius,
	TSubclassOf<UDamageType> DamageTypeClass, const TArray<AActor*>& IgnoreActors, AActor* DamageCauser, AController* InstigatedByController,
	bool bDoFullDamage, ECollisionChannel DamagePreventionChannel)
{
	// The falloff is an exponent. With 0, the damage stays full up to the radius. With 1, it sinks
	// evenly from the centre, so 100 becomes 50 at half the radius.
	return ApplyRadialDamageWithFalloff(WorldContextObject, BaseDamage, 0.f, Origin, 0.f, DamageRadius, bDoFullDamage ? 0.f : 1.f, DamageTypeClass,
		IgnoreActors, DamageCauser, InstigatedByController, DamagePreventionChannel);
}
