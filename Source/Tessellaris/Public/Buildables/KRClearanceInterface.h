#pragma once

#include "Buildables/KRClearanceData.h"
#include "UObject/Interface.h"
#include "KRClearanceInterface.generated.h"

UINTERFACE( BlueprintType )
class TESSELLARIS_API UKRClearanceInterface : public UInterface
{
	GENERATED_BODY()
};

/** Implemented by actors that claim space in which nothing else may be built. */
class TESSELLARIS_API IKRClearanceInterface
{
	GENERATED_BODY()

public:
	/** Appends the actor's clearance boxes. */
	UFUNCTION( BlueprintNativeEvent, BlueprintCallable, Category = "Clearance" )
	void GetClearanceData( TArray<FKRClearanceData>& out_data ) const;
};
