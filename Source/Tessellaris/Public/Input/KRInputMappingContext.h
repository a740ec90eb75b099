#pragma once

#include "InputMappingContext.h"
#include "UObject/SoftObjectPtr.h"
#include "KRInputMappingContext.generated.h"

/** A mapping context that the options menu can list, and that can follow a parent context. */
UCLASS( BlueprintType )
class TESSELLARIS_API UKRInputMappingContext : public UInputMappingContext
{
	GENERATED_BODY()

public:
	UPROPERTY( EditAnywhere, BlueprintReadOnly, Category = "Options Menu" )
	FText mDisplayName;

	/** The options menu lists contexts with a lower value first. */
	UPROPERTY( EditAnywhere, BlueprintReadOnly, Category = "Options Menu" )
	float mMenuPriority = 0.f;

	/** The context under which this one is listed. The controller binds and unbinds this one together with it. */
	UPROPERTY( EditAnywhere, BlueprintReadOnly, Category = "Options Menu" )
	TSoftObjectPtr<UKRInputMappingContext> mParentContext;
};
