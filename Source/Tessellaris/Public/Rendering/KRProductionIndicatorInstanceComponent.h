#pragma once

#include "Factory/KRProductionStatus.h"
#include "Rendering/KRColoredInstanceMeshProxy.h"
#include "KRProductionIndicatorInstanceComponent.generated.h"

/** How a production indicator shows one status. */
USTRUCT( BlueprintType )
struct TESSELLARIS_API FKRIndicatorReaction
{
	GENERATED_BODY()

	/** The number of the pattern in which the light flashes. The indicator's material gives it its meaning. */
	UPROPERTY( EditAnywhere, Category = "Indicator" )
	int32 FlashingPattern = 0;

	/** The colour of the light. Alpha is not used. */
	UPROPERTY( EditAnywhere, Category = "Indicator" )
	FLinearColor mColor = FLinearColor( 0.f, 0.f, 0.f, 0.f );
};

/**
 * The light that shows a machine's production status. It is never painted: its four custom floats are the flashing pattern and the red,
 * green and blue of the light. The buildable subsystem binds it to its building's status. Game thread only.
 */
UCLASS( meta = ( BlueprintSpawnableComponent ) )
class TESSELLARIS_API UKRProductionIndicatorInstanceComponent : public UKRColoredInstanceMeshProxy
{
	GENERATED_BODY()

public:
	UKRProductionIndicatorInstanceComponent();

	/** Shows the status, unless it is shown already. */
	UFUNCTION( BlueprintCallable, Category = "Indicator" )
	void OnProductionStatusChanged( EProductionStatus newStatus );

	/** Shows the last status again. Before the first status, that is the error reaction. */
	void ForceUpdateVisuals() { SetVisuals( mCachedStatus ); }

	/** Writes the status's reaction to the instance, or to the component's custom primitive data while it has no instance. */
	void SetVisuals( EProductionStatus status );

	/** Content may set this reaction, but it is never shown: a machine without a status shows mStateErrorData. */
	UPROPERTY( EditAnywhere, Category = "Indicator" )
	FKRIndicatorReaction mStateNoneData;

	UPROPERTY( EditAnywhere, Category = "Indicator" )
	FKRIndicatorReaction mStateActiveData;

	UPROPERTY( EditAnywhere, Category = "Indicator" )
	FKRIndicatorReaction mStateActiveWithCrystalData;

	UPROPERTY( EditAnywhere, Category = "Indicator" )
	FKRIndicatorReaction mStateErrorData;

	UPROPERTY( EditAnywhere, Category = "Indicator" )
	FKRIndicatorReaction mStateStandbyData;

private:
	FKRIndicatorReaction GetReaction( EProductionStatus status ) const;

	EProductionStatus mCachedStatus = EProductionStatus::IS_NONE;
};
