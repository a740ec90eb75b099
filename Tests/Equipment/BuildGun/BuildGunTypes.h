#pragma once

#include "Buildables/KRBuildable.h"
#include "Buildables/KRBuildableSparseDataObject.h"
#include "Equipment/KRBuildGunBuild.h"
#include "Hologram/KRFactoryHologram.h"
#include "Hologram/KRHologramBuildModeDescriptor.h"
#include "KRGameplayEventTags.h"
#include "SetValue.h"

#include "BuildGunTypes.generated.h"

UCLASS()
class UFirstTestMode : public UKRHologramBuildModeDescriptor
{
	GENERATED_BODY()
};

UCLASS()
class USecondTestMode : public UKRHologramBuildModeDescriptor
{
	GENERATED_BODY()
};

UCLASS()
class UThirdTestMode : public UKRHologramBuildModeDescriptor
{
	GENERATED_BODY()
};

/** A hologram with three modes that never comes to an end, and writes down its build steps: P for a press and R for a release. */
UCLASS()
class AEndlessHologram : public AKRFactoryHologram
{
	GENERATED_BODY()

public:
	AEndlessHologram() { mDefaultBuildMode = UFirstTestMode::StaticClass(); }

	bool DoMultiStepPlacement(bool bFromRelease) override
	{
		Steps += bFromRelease ? TEXT("R") : TEXT("P");
		SetIsChanged(true);
		return false;
	}

	void GetSupportedBuildModes_Implementation(TArray<TSubclassOf<UKRBuildGunModeDescriptor>>& Modes) const override
	{
		Modes = { UFirstTestMode::StaticClass(), USecondTestMode::StaticClass(), UThirdTestMode::StaticClass() };
	}

	FString Steps;
};

/** A hologram that replaces whatever building it is aimed at. */
UCLASS()
class AReplacingHologram : public AKRFactoryHologram
{
	GENERATED_BODY()

public:
	bool IsValidHitResult(const FHitResult& Hit) const override { return Hit.bBlockingHit; }
	bool TryUpgrade(const FHitResult& Hit) override { return TakeUpgradeTargetFromMessage(Cast<AKRBuildable>(Hit.GetActor())) && Target; }
	AActor* GetUpgradedActor() const override { return Target; }

protected:
	bool TakeUpgradeTargetFromMessage(AActor* NewTarget) override
	{
		Target = NewTarget;
		if (Target)
		{
			SetActorTransform(Target->GetActorTransform());
		}
		return true;
	}

	void CheckValidPlacement() override {}

	UPROPERTY()
	TObjectPtr<AActor> Target;
};

/** A hologram that gives its building a tag. */
UCLASS()
class ATaggingHologram : public AKRFactoryHologram
{
	GENERATED_BODY()

protected:
	void ConfigureActor(AKRBuildable* Building) const override
	{
		Super::ConfigureActor(Building);
		UKRBuildableSparseDataObject* const Data = NewObject<UKRBuildableSparseDataObject>();
		Data->mBuildableTag = KRGameplayEventTags::RailroadPlaced;
		SetValue(Building, TEXT("mBuildableSparseDataCDO"), Data);
	}
};

/** A building that refuses to be dismantled. */
UCLASS()
class APermanentBuilding : public AKRBuildable
{
	GENERATED_BODY()

public:
	bool CanDismantle_Implementation() const override { return false; }
};

/** A state that fires after two seconds of holding, and counts its shots. */
UCLASS()
class UDelayedTestState : public UKRBuildGunState
{
	GENERATED_BODY()

public:
	UDelayedTestState() { mActionDelay = 2.f; }
	void PrimaryFire_Implementation() override { ++NumShots; }

	int32 NumShots = 0;
};
