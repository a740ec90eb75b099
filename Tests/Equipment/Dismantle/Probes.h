/*
 * Gives tests a real building with a collision box, whose answers to dismantling and painting come
 * from public fields that a test fills in. The overrides read those fields, while the base class
 * still has its say on whether it may be dismantled and does the dismantling itself. What happens
 * to the building comes back through a callback and a list of painted places.
 */
#pragma once

#include "Buildables/KRBuildable.h"
#include "Components/BoxComponent.h"
#include "Hologram/KRConstructDisqualifier.h"

#include "Probes.generated.h"

/** A building whose answers to the build gun a test sets, and which notes what is done to it. */
UCLASS()
class AProbeBuilding : public AKRBuildable
{
	GENERATED_BODY()

public:
	AProbeBuilding()
	{
		UBoxComponent* const Box = CreateDefaultSubobject<UBoxComponent>(TEXT("Box"));
		Box->SetupAttachment(RootComponent);
		Box->SetMobility(EComponentMobility::Static);
		/* The extent is half the size, so the box measures 100 by 100 by 200. */
		Box->SetBoxExtent(FVector(50, 50, 100));
		Box->SetCollisionProfileName(TEXT("BuildingMesh"));
	}

	virtual bool CanDismantle_Implementation() const override { return !bRefuses && Super::CanDismantle_Implementation(); }
	virtual void GetChildDismantleActors_Implementation(TArray<AActor*>& OutChildren) const override { OutChildren.Append(Parts); }
	virtual void GetDismantleDependencies_Implementation(TArray<AActor*>& OutDependencies) const override { OutDependencies.Append(Dependencies); }
	virtual void Dismantle_Implementation() override
	{
		if (OnDismantle)
		{
			/* Runs before the base class acts, so the callback still finds the building as it
			   stood. */
			OnDismantle();
		}
		Super::Dismantle_Implementation();
	}

	/** It objects to falling without those that it depends on. */
	virtual bool SupportsDismantleDisqualifiers_Implementation() const override { return true; }
	virtual void GetDismantleDisqualifiers_Implementation(
		TArray<TSubclassOf<UKRConstructDisqualifier>>& OutDisqualifiers, const TArray<AActor*>& Selected) const override
	{
		/* One dependency outside the selection is enough: with dependencies A and B, selecting
		   only A adds the disqualifier, while selecting both adds none. */
		if (Dependencies.ContainsByPredicate([&Selected](AActor* Dependency) { return !Selected.Contains(Dependency); }))
		{
			OutDisqualifiers.Add(UKRCDInvalidPlacement::StaticClass());
		}
	}

	virtual bool IsColorApplicationDeferred() override { return true; }
	virtual bool CanApplyDeferredColorToBuildable(
		FVector HitLocation, FVector HitNormal, TSubclassOf<UKRFactoryCustomizationDescriptor_Swatch> Swatch, APlayerController* Controller) override
	{
		return Controller != nullptr;
	}
	virtual void ApplyDeferredColorToBuildable(
		FVector HitLocation, TSubclassOf<UKRFactoryCustomizationDescriptor_Swatch> Swatch, APlayerController* Controller) override
	{
		PaintedSpots.Add(HitLocation);
	}

	bool bRefuses = false;
	/* Without UPROPERTY these pointers keep no actor alive, so the actors must outlive their use
	   here. */
	TArray<AActor*> Parts;
	TArray<AActor*> Dependencies;
	TFunction<void()> OnDismantle;
	TArray<FVector> PaintedSpots;
};
