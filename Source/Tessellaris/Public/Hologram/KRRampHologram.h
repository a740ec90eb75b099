#pragma once

#include "Hologram/KRFoundationHologram.h"

#include "KRRampHologram.generated.h"

/** The preview of a ramp. It zoops a row along its slope and a row to its side. */
UCLASS()
class TESSELLARIS_API AKRRampHologram : public AKRFoundationHologram
{
	GENERATED_BODY()

public:
	void BeginPlay() override;

protected:
	/** Also asks for the same kind of ramp, sloping the same way. */
	bool IsHologramIdenticalToActor( AActor* actor, const FVector& hologramLocationOffset ) const override;

	bool HasUsableSize() const override;
	FKRZoopLayout GetZoopLayout() const override;
	void SetZoopFromHitresult( const FHitResult& hitResult ) override { SetZoopFromAimOnSlope( hitResult ); }

private:
	/** Whether the build class is a double ramp, a roof and inverted, with one bit for each. */
	uint8 mDefaultRampFlags = 0;
};
