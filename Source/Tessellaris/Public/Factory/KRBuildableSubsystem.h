#pragma once

#include "KRSubsystem.h"
#include "KRBuildableSubsystem.generated.h"

/** Knows every building of the world and lets the factory work. */
UCLASS()
class TESSELLARIS_API AKRBuildableSubsystem : public AKRSubsystem
{
	GENERATED_BODY()

public:
	static AKRBuildableSubsystem* Get( UWorld* world );
	UFUNCTION( BlueprintPure, Category = "Subsystem", meta=(WorldContext="worldContext") )
	static AKRBuildableSubsystem* Get( const UObject* worldContext );

	/** The colours that lights of buildings take by their slot. */
	void BuildableLightColorSlotsUpdated( const TArray<FLinearColor>& colorSlots ) { mBuildableLightColorSlots = colorSlots; }
	const TArray<FLinearColor>& GetBuildableLightColorSlots() const { return mBuildableLightColorSlots; }

private:
	TArray<FLinearColor> mBuildableLightColorSlots;
};
