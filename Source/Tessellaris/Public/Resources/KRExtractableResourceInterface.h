#pragma once

#include "CoreMinimal.h"
#include "Templates/SubclassOf.h"
#include "UObject/Interface.h"
#include "KRExtractableResourceInterface.generated.h"

class UKRResourceDescriptor;

UINTERFACE( meta=(CannotImplementInterfaceInBlueprint) )
class TESSELLARIS_API UKRExtractableResourceInterface : public UInterface
{
	GENERATED_BODY()
};

/** Anything that a resource extractor can stand on. */
class TESSELLARIS_API IKRExtractableResourceInterface
{
	GENERATED_BODY()

public:
	virtual void SetIsOccupied( bool occupied ) = 0;
	virtual bool IsOccupied() const = 0;
	virtual bool CanBecomeOccupied() const = 0;
	virtual bool HasAnyResources() const = 0;
	virtual TSubclassOf<UKRResourceDescriptor> GetResourceClass() const = 0;
	/** Extracts up to amount of the resource and returns how much was extracted. */
	virtual int32 ExtractResource( int32 amount ) = 0;
	virtual float GetExtractionSpeedMultiplier() const = 0;
	/** Returns where an extractor is placed when the player aims at hitLocation. */
	virtual FVector GetPlacementLocation( const FVector& hitLocation ) const = 0;
	virtual bool CanPlaceResourceExtractor() const = 0;
};
