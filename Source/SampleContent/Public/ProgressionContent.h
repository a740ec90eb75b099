#pragma once

#include "Kismet/BlueprintFunctionLibrary.h"
#include "Progression/KRResourceSinkSubsystem.h"
#include "Progression/KRUnlockTypes.h"
#include "ProgressionContent.generated.h"

class AKRBuildableSpaceElevator;

/** A sink subsystem that holds its tables and its coupon class in memory, because the sink's settings never load them. */
UCLASS()
class SAMPLECONTENT_API APreloadingSinkSubsystem : public AKRResourceSinkSubsystem
{
	GENERATED_BODY()

private:
	UPROPERTY( EditDefaultsOnly, Category = "Content" )
	TArray<TObjectPtr<UObject>> mPreloadedAssets;
};

/** Gives items, and lets the schematic be bought again and again. */
UCLASS()
class SAMPLECONTENT_API UUnlockSupplies : public UKRUnlockGiveItem
{
	GENERATED_BODY()

public:
	bool IsRepeatPurchasesAllowed_Implementation() const override { return true; }
};

/** The bodies of the events that the buildings of the progression answer. */
UCLASS()
class SAMPLECONTENT_API UProgressionEvents : public UBlueprintFunctionLibrary
{
	GENERATED_BODY()

public:
	/** Tells the story that the hoist stands. */
	UFUNCTION()
	static void OnSkyHoistBuilt( AKRBuildableSpaceElevator* hoist );
};
