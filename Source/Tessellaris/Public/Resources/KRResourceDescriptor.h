#pragma once

#include "Resources/KRItemDescriptor.h"
#include "KRResourceDescriptor.generated.h"

/** Describes a raw resource that occurs in the world. */
UCLASS( Abstract )
class TESSELLARIS_API UKRResourceDescriptor : public UKRItemDescriptor
{
	GENERATED_BODY()

public:
	UFUNCTION( BlueprintPure, Category = "Descriptor|Resource" )
	static UTexture2D* GetCompasTexture( TSubclassOf<UKRResourceDescriptor> inClass );

protected:
	UPROPERTY( EditDefaultsOnly, Category = "Resource" )
	TObjectPtr<UTexture2D> mCompassTexture;
};
