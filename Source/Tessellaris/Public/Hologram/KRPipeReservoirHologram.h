#pragma once

#include "Hologram/KRFactoryHologram.h"
#include "KRPipeReservoirHologram.generated.h"

class AKRBuildablePipeReservoir;

/** The preview of a tank. Aimed at another tank, it stands on top of that one, if both have a stacking height. */
UCLASS()
class TESSELLARIS_API AKRPipeReservoirHologram : public AKRFactoryHologram
{
	GENERATED_BODY()

public:
	void BeginPlay() override;
	bool IsValidHitResult( const FHitResult& hitResult ) const override;
	bool TrySnapToActor( const FHitResult& hitResult ) override;
	/** A tank that was sent as stacked gets no feet. */
	void PostConstructMessageDeserialization() override;

private:
	bool CanStackOn( const AKRBuildablePipeReservoir& reservoir ) const;
	void ClearFeet();

	/** The stacking height of the tank that is being placed. */
	float mReservoirStackingHeight = 0.f;
};
