#pragma once

#include "Resources/KRItemDescriptor.h"
#include "KRBuildDescriptor.generated.h"

class AActor;
class AKRHologram;
class UKRBuildCategory;

/** Describes what the build gun places. */
UCLASS( Abstract )
class TESSELLARIS_API UKRBuildDescriptor : public UKRItemDescriptor
{
	GENERATED_BODY()

public:
	UKRBuildDescriptor();

	/** Null when the item's category is none of the build menu. */
	UFUNCTION( BlueprintPure, Category = "Descriptor|Build" )
	static TSubclassOf<UKRBuildCategory> GetBuildCategory( TSubclassOf<UKRBuildDescriptor> inClass );
	UFUNCTION( BlueprintPure, Category = "Descriptor|Build" )
	static float GetBuildMenuPriority( TSubclassOf<UKRBuildDescriptor> inClass );
	/** What shows where it will stand. */
	UFUNCTION( BlueprintPure, Category = "Descriptor|Build" )
	static TSubclassOf<AKRHologram> GetHologramClass( TSubclassOf<UKRBuildDescriptor> inClass );
	/** What stands there then. */
	UFUNCTION( BlueprintPure, Category = "Descriptor|Build" )
	static TSubclassOf<AActor> GetBuildClass( TSubclassOf<UKRBuildDescriptor> inClass );

protected:
	virtual TSubclassOf<AKRHologram> GetHologramClassInternal() const;
	virtual TSubclassOf<AActor> GetBuildClassInternal() const;
};
