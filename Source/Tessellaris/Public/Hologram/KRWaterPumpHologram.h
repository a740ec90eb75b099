#pragma once

#include "Hologram/KRResourceExtractorHologram.h"

#include "KRWaterPumpHologram.generated.h"

class AKRBuildableWaterPump;

/** The preview of a water pump. It floats where the aim enters the water, which must be deep enough. */
UCLASS()
class TESSELLARIS_API AKRWaterPumpHologram : public AKRResourceExtractorHologram
{
	GENERATED_BODY()

public:
	void BeginPlay() override;
	bool IsValidHitResult( const FHitResult& hitResult ) const override;
	bool TrySnapToActor( const FHitResult& hitResult ) override;
	void SetHologramLocationAndRotation( const FHitResult& hitResult ) override { AKRBuildableHologram::SetHologramLocationAndRotation( hitResult ); }
	/** Lifts or lowers the pump onto water that lies above or below it. */
	void PostHologramPlacement( const FHitResult& hitResult ) override;

protected:
	void CheckValidPlacement() override;
	void TrySnapToExtractableResource( const FHitResult& hitResult, FVector& location ) override;

private:
	/** Returns all that the line of the aim passes through. The build gun's own trace does not stop at water. */
	TArray<FHitResult> TraceAlongAim( const FHitResult& hitResult, const AActor* ignoredActor ) const;
	/** Snaps to the first resource among the hits that the pump can use, and sets the location to its place there. Returns false if there is none. */
	bool SnapToFirstResource( const TArray<FHitResult>& hits, FVector& out_location );

	/** Adds UKRCDResourceIsTooShallow if anything but water lies under the pump, down to its minimum depth. */
	void CheckMinimumDepth();

	/** The default object of the build class; null if that is no water pump. */
	UPROPERTY()
	TObjectPtr<AKRBuildableWaterPump> mDefaultWaterPump;
};
