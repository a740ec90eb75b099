#pragma once

#include "CoreMinimal.h"
#include "Templates/SubclassOf.h"
#include "UObject/Interface.h"
#include "KRSignInterface.generated.h"

class AKRBuildable;
class UKRSignTypeDescriptor;

UINTERFACE( BlueprintType )
class TESSELLARIS_API UKRSignInterface : public UInterface
{
	GENERATED_BODY()
};

/** Implemented by everything that shows a sign's face. */
class TESSELLARIS_API IKRSignInterface
{
	GENERATED_BODY()

public:
	/** Returns the building that carries the face. */
	UFUNCTION( BlueprintNativeEvent, BlueprintCallable, Category = "Sign" )
	AKRBuildable* GetBuildable();

	/** Returns the size of one square of the editing grid; zero without a grid. */
	UFUNCTION( BlueprintNativeEvent, BlueprintCallable, Category = "Sign" )
	FVector2D GetGridSquareDimensions();

	/** Returns the size of the face in pixels; zero if no widget draws it. */
	UFUNCTION( BlueprintNativeEvent, BlueprintCallable, Category = "Sign" )
	FVector2D GetSignDimensions();

	UFUNCTION( BlueprintNativeEvent, BlueprintCallable, Category = "Sign" )
	TSubclassOf<UKRSignTypeDescriptor> GetSignTypeDescriptor();

	/** Returns the width and the height of the sign in centimetres. */
	UFUNCTION( BlueprintNativeEvent, BlueprintCallable, Category = "Sign" )
	FVector2D GetWorldDimensions();
};
