#pragma once

#include "CoreMinimal.h"
#include "Templates/SubclassOf.h"
#include "UObject/Object.h"
#include "KRStingerWidgetRewardData.generated.h"

class UTexture2D;

/** The icon with which a stinger widget shows a reward. Each icon is a class. */
UCLASS( Blueprintable )
class TESSELLARIS_API UKRStingerWidgetRewardData : public UObject
{
	GENERATED_BODY()

public:
	/** Returns "N/A" for an invalid class. */
	UFUNCTION( BlueprintPure, Category = "Reward" )
	static FText GetIconText( TSubclassOf<UKRStingerWidgetRewardData> inClass );
	/** Returns null for an invalid class. */
	UFUNCTION( BlueprintPure, Category = "Reward" )
	static UTexture2D* GetIconTexture( TSubclassOf<UKRStingerWidgetRewardData> inClass );

protected:
	UPROPERTY( EditDefaultsOnly, Category = "Reward" )
	FText mIconText;

	UPROPERTY( EditDefaultsOnly, Category = "Reward" )
	TObjectPtr<UTexture2D> mIconTexture;
};
