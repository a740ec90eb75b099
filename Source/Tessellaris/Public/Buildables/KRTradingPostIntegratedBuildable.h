#pragma once

#include "CoreMinimal.h"
#include "UObject/Interface.h"
#include "KRTradingPostIntegratedBuildable.generated.h"

UINTERFACE( BlueprintType )
class TESSELLARIS_API UKRTradingPostIntegratedBuildable : public UInterface
{
	GENERATED_BODY()
};

/** Implemented by the content of the buildings that are parts of the trading post. */
class TESSELLARIS_API IKRTradingPostIntegratedBuildable
{
	GENERATED_BODY()

public:
	/** Tells the part whether the trading post's level shows it, and whether that level is the highest. */
	UFUNCTION( BlueprintImplementableEvent, Category = "Trading Post" )
	void UpdateBuildableVisibility( bool isVisible, bool isTutorialComplete );
};
