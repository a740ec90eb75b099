#pragma once

#include "UObject/Interface.h"
#include "KRBuildingTagInterface.generated.h"

UINTERFACE( BlueprintType )
class TESSELLARIS_API UKRBuildingTagInterface : public UInterface
{
	GENERATED_BODY()
};

/** Implemented by buildings that a player can give a name, the building tag. */
class TESSELLARIS_API IKRBuildingTagInterface
{
	GENERATED_BODY()

public:
	/** Returns whether the tag is shown. A tag that is not shown keeps its text. */
	UFUNCTION( BlueprintNativeEvent, BlueprintCallable, Category = "Building Tag" )
	bool HasBuildingTag() const;
	UFUNCTION( BlueprintNativeEvent, BlueprintCallable, Category = "Building Tag" )
	void SetHasBuildingTag( bool hasBuildingTag );

	UFUNCTION( BlueprintNativeEvent, BlueprintCallable, Category = "Building Tag" )
	FString GetBuildingTag() const;
	UFUNCTION( BlueprintNativeEvent, BlueprintCallable, Category = "Building Tag" )
	void SetBuildingTag( const FString& buildingTag );
};
