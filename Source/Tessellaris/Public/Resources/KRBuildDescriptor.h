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

	/** Returns the item's category, or null if that is not a build category. */
	UFUNCTION( BlueprintPure, Category = "Descriptor|Build" )
	static TSubclassOf<UKRBuildCategory> GetBuildCategory( TSubclassOf<UKRBuildDescriptor> inClass );
	UFUNCTION( BlueprintPure, Category = "Descriptor|Build" )
	static float GetBuildMenuPriority( TSubclassOf<UKRBuildDescriptor> inClass );
	/** Returns the class of the hologram that previews the placement. */
	UFUNCTION( BlueprintPure, Category = "Descriptor|Build" )
	static TSubclassOf<AKRHologram> GetHologramClass( TSubclassOf<UKRBuildDescriptor> inClass );
	/** Returns the class of the actor that is built. */
	UFUNCTION( BlueprintPure, Category = "Descriptor|Build" )
	static TSubclassOf<AActor> GetBuildClass( TSubclassOf<UKRBuildDescriptor> inClass );

protected:
	virtual TSubclassOf<AKRHologram> GetHologramClassInternal() const;
	virtual TSubclassOf<AActor> GetBuildClassInternal() const;
};
