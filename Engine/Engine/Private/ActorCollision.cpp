// What happens when actors meet: overlaps, hits and damage.

#include "Components/PrimitiveComponent.h"
#include "Engine/DamageEvents.h"
#include "Engine/World.h"
#include "GameFramework/Actor.h"
#include "GameFramework/Controller.h"
#include "GameFramework/DamageType.h"
#include "Net/Core/PushModel/PushModel.h"

// Switches an actor's collision, answers which actors it overlaps, teleports it, and turns hits
// and damage into events. The overlap queries keep no state here: they collect the answers of the
// primitive components the actor owns. A blocking hit goes to the virtual NotifyHit first and then
// to the delegates of the actor and the component. Damage enters through TakeDamage, which handles
// point and radial events by their type ID, rescales radial damage with GetDamageScale, and passes
// a nonzero result to the general damage events.
void AActor::SetActorEnableCollision(bool bNewActorEnableCollision)
{
	if (bActorEnableCollision != bNewActorEnableCollision)
	{
		bActorEnableCollision = bNewActorEnableCollision;
		for (UActorComponent* Component : GetOwnedComponentsIncludingChildActors(false)) // a copy, because overlap events may change the components
		{
			Component->OnActorEnableCollisionChanged();
		}
	}
}

void AActor::UpdateOverlaps(bool bDoNotifies)
{
	if (RootComponent)
	{
		RootComponent->UpdateOverlaps(nullptr, bDoNotifies);
	}
}

void AActor::GetOverlappingActors(TArray<AActor*>& OverlappingActors, TSubclassOf<AActor> ClassFilter) const
{
	OverlappingActors.Reset();
	ForEachComponent<UPrimitiveComponent>(false,
		[&](const UPrimitiveComponent* Component)
		{
			TArray<AActor*> Found;
			Component->GetOverlappingActors(Found, ClassFilter);
			for (AActor* Other : Found)
			{
				// Components of one actor can overlap each other, so the actor itself is left out.
				// AddUnique keeps an actor that touches several components to one entry.
				if (Other != this)
				{
					OverlappingActors.AddUnique(Other);
				}
			}
		});
}

void AActor::GetOverlappingActors(TSet<AActor*>& OverlappingActors, TSubclassOf<AActor> ClassFilter) const
{
	TArray<AActor*> Found;
	GetOverlappingActors(Found, ClassFilter);
	OverlappingActors.Reset();
	OverlappingActors.Append(Found);
}

bool AActor::IsOverlappingActor(const AActor* Other) const
{
	for (const TObjectPtr<UActorComponent>& Each : OwnedComponents)
	{
		const UPrimitiveComponent* Component = Cast<UPrimitiveComponent>(Each.Get());
		if (Component && Component->IsOverlappingActor(Other))
		{
			return true;
		}
	}
	return false;
}

void AActor::DispatchBlockingHit(UPrimitiveComponent* MyComp, UPrimitiveComponent* OtherComp, bool bSelfMoved, const FHitResult& Hit)
{
	AActor* Other = OtherComp ? OtherComp->GetOwner() : nullptr;
	NotifyHit(MyComp, Other, OtherComp, bSelfMoved, Hit.ImpactPoint, Hit.ImpactNormal, FVector::ZeroVector, Hit);
	// NotifyHit runs gameplay code that may destroy this actor, and the listeners of OnActorHit
	// may destroy MyComp. That is why the actor is checked here and the component again before its
	// own broadcast.
	if (IsValid(this))
	{
		OnActorHit.Broadcast(this, Other, FVector::ZeroVector, Hit);
		if (MyComp && IsValid(MyComp))
		{
			MyComp->OnComponentHit.Broadcast(MyComp, Other, OtherComp, FVector::ZeroVector, Hit);
		}
	}
}

bool AActor::TeleportTo(const FVector& DestLocation, const FRotator& DestRotation, bool bIsATest, bool bNoCheck)
{
	UWorld* World = GetWorld();
	if (!RootComponent || !World)
	{
		return false;
	}
	// This is a copy because FindTeleportSpot may shift it to a place where the actor fits. The
	// move and the check after it use the shifted value, not DestLocation.
	FVector Location = DestLocation;
	if (!bNoCheck && GetActorEnableCollision() && !World->FindTeleportSpot(this, Location, DestRotation))
	{
		return false;
	}
	// A move that reports false still counts as a success if the actor ends within 0.1 units of
	// the wanted spot on each axis, so teleporting to where it already stands does not fail.
	if (!bIsATest && !SetActorLocationAndRotation(Location, DestRotation, false, nullptr, ETeleportType::TeleportPhysics)
		&& !GetActorLocation().Equals(Location, 0.1))
	{
		return false;
	}
	TeleportSucceeded(bIsATest);
	return true;
}

void AActor::NotifyActorBeginOverlap(AActor* OtherActor) { ReceiveActorBeginOverlap(OtherActor); }

void AActor::NotifyActorEndOverlap(AActor* OtherActor) { ReceiveActorEndOverlap(OtherActor); }

void AActor::NotifyHit(UPrimitiveComponent* MyComp, AActor* Other, UPrimitiveComponent* OtherComp, bool bSelfMoved, FVector HitLocation, FVector HitNormal,
	FVector NormalImpulse, const FHitResult& Hit)
{
	ReceiveHit(MyComp, Other, OtherComp, bSelfMoved, HitLocation, HitNormal, NormalImpulse, Hit);
}

void AActor::SetCanBeDamaged(bool bInCanBeDamaged)
{
	if (bCanBeDamaged != bInCanBeDamaged)
	{
		bCanBeDamaged = bInCanBeDamaged;
		MARK_PROPERTY_DIRTY_FROM_NAME(AActor, bCanBeDamaged, this);
	}
}

// Returns the amount after scaling, which for a radial event can differ from DamageAmount. A
// result of zero raises no event, but a negative amount passes the tests and is sent on.
float AActor::TakeDamage(float DamageAmount, const FDamageEvent& DamageEvent, AController* EventInstigator, AActor* DamageCauser)
{
	const UDamageType* DamageType = GetDefault<UDamageType>(DamageEvent.DamageTypeClass ? *DamageEvent.DamageTypeClass : UDamageType::StaticClass());
	float ActualDamage = DamageAmount;

	if (DamageEvent.IsOfType(FPointDamageEvent::ClassID))
	{
		const FPointDamageEvent& Point = static_cast<const FPointDamageEvent&>(DamageEvent);
		if (ActualDamage != 0.f)
		{
			OnTakePointDamage.Broadcast(this, ActualDamage, EventInstigator, Point.HitInfo.ImpactPoint, Point.HitInfo.GetComponent(), Point.HitInfo.BoneName,
				Point.ShotDirection, DamageType, DamageCauser);
		}
	}
	else if (DamageEvent.IsOfType(FRadialDamageEvent::ClassID))
	{
		const FRadialDamageEvent& Radial = static_cast<const FRadialDamageEvent&>(DamageEvent);
		// The distance of an actor is that of its closest component.
		double Closest = TNumericLimits<double>::Max();
		FHitResult ClosestHit;
		for (const FHitResult& Hit : Radial.ComponentHits)
		{
			const double Distance = (Hit.ImpactPoint - Radial.Origin).Size();
			if (Distance < Closest)
			{
				Closest = Distance;
				ClosestHit = Hit;
			}
		}
		// Without component hits, Closest still holds the largest double, so the scale is set to
		// zero directly and the actor receives MinimumDamage.
		const float Scale = Radial.ComponentHits.Num() > 0 ? Radial.Params.GetDamageScale(static_cast<float>(Closest)) : 0.f;
		// The falloff fades towards MinimumDamage, not towards zero. With a minimum of 10, an
		// amount of 100 and a scale of 0.75, the result is 10 + 90 * 0.75 = 77.5; at or beyond the
		// outer radius it is 10.
		ActualDamage = FMath::Lerp(Radial.Params.MinimumDamage, ActualDamage, FMath::Max(0.f, Scale));
		if (ActualDamage != 0.f)
		{
			OnTakeRadialDamage.Broadcast(this, ActualDamage, DamageType, Radial.Origin, ClosestHit, EventInstigator, DamageCauser);
		}
	}

	if (ActualDamage != 0.f)
	{
		ReceiveAnyDamage(ActualDamage, DamageType, EventInstigator, DamageCauser);
		OnTakeAnyDamage.Broadcast(this, ActualDamage, DamageType, EventInstigator, DamageCauser);
		if (EventInstigator)
		{
			EventInstigator->InstigatedAnyDamage(ActualDamage, DamageType, this, DamageCauser);
			EventInstigator->OnInstigatedAnyDamage.Broadcast(ActualDamage, DamageType, this, DamageCauser, EventInstigator);
		}
	}
	return ActualDamage;
}

UDamageType::UDamageType(const FObjectInitializer& ObjectInitializer)
	: Super(ObjectInitializer)
	, bCausedByWorld(false)
	, bScaleMomentumByMass(true)
	, bRadialDamageVelChange(false)
{}

// Builds a hit from the positions of the two actors. The impulse points from the instigator to the
// hit actor and the normals point back. Without an instigator, or with both at the same place,
// these vectors are zero.
void FDamageEvent::GetBestHitInfo(const AActor* HitActor, const AActor* HitInstigator, FHitResult& OutHitInfo, FVector& OutImpulseDir) const
{
	check(HitActor);
	OutImpulseDir = HitInstigator ? (HitActor->GetActorLocation() - HitInstigator->GetActorLocation()).GetSafeNormal() : FVector::ZeroVector;
	OutHitInfo = FHitResult();
	OutHitInfo.HitObjectHandle = const_cast<AActor*>(HitActor);
	OutHitInfo.bBlockingHit = true;
	OutHitInfo.Location = OutHitInfo.ImpactPoint = HitActor->GetActorLocation();
	OutHitInfo.Normal = OutHitInfo.ImpactNormal = -OutImpulseDir;
}

void FPointDamageEvent::GetBestHitInfo(const AActor* HitActor, const AActor* HitInstigator, FHitResult& OutHitInfo, FVector& OutImpulseDir) const
{
	OutImpulseDir = ShotDirection;
	OutHitInfo = HitInfo;
}

void FRadialDamageEvent::GetBestHitInfo(const AActor* HitActor, const AActor* HitInstigator, FHitResult& OutHitInfo, FVector& OutImpulseDir) const
{
	if (ComponentHits.Num() > 0)
	{
		OutHitInfo = ComponentHits[0];
		OutImpulseDir = (OutHitInfo.ImpactPoint - Origin).GetSafeNormal();
	}
	else
	{
		FDamageEvent::GetBestHitInfo(HitActor, HitInstigator, OutHitInfo, OutImpulseDir);
	}
}

// Gives 1 up to the inner radius, 0 from the outer radius on, and a power curve between them. With
// radii of 100 and 500 and a distance of 200, a falloff of 1 gives 1 - 100 / 400 = 0.75 and a
// falloff of 2 gives 0.5625. A falloff of 0 keeps full damage right up to the outer radius.
float FRadialDamageParams::GetDamageScale(float DistanceFromEpicenter) const
{
	const float Inner = FMath::Max(0.f, InnerRadius);
	// Outer is at least Inner. If they are equal, one of the two tests below returns for whatever
	// distance is given, so the division by Outer - Inner is not reached with zero.
	const float Outer = FMath::Max(OuterRadius, Inner);
	const float Distance = FMath::Max(0.f, DistanceFromEpicenter);
	if (Distance >= Outer)
	{
		return 0.f;
	}
	if (DamageFalloff == 0.f || Distance <= Inner)
	{
		return 1.f;
	}
	return FMath::Pow(1.f - (Distance - Inner) / (Outer - Inner), DamageFalloff);
}
