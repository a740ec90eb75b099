#pragma once

#include "KRSubsystem.h"
#include "KRBuildableSubsystem.generated.h"

/** Tracks every building of the world and ticks the factory. */
UCLASS()
class TESSELLARIS_API AKRBuildableSubsystem : public AKRSubsystem
{
	GENERATED_BODY()

public:
	static AKRBuildableSubsystem* Get( UWorld* world );
	UFUNCTION( BlueprintPure, Category = "Subsystem", meta=(WorldContext="worldContext") )
	static AKRBuildableSubsystem* Get( const UObject* worldContext );

	/** Sets the colours of the light slots, from which the lights of buildings take their colour. */
	void BuildableLightColorSlotsUpdated( const TArray<FLinearColor>& colorSlots ) { mBuildableLightColorSlots = colorSlots; }
	const TArray<FLinearColor>& GetBuildableLightColorSlots() const { return mBuildableLightColorSlots; }

private:
	TArray<FLinearColor> mBuildableLightColorSlots;
};
