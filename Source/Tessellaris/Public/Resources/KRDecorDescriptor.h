/*
 * Extends the building descriptor with one mesh, set in a subclass's defaults and read by class
 * through a static function, without an instance.
 */
#pragma once

#include "Resources/KRBuildingDescriptor.h"
#include "KRDecorDescriptor.generated.h"

/** Describes a purely decorative building. */
UCLASS()
class TESSELLARIS_API UKRDecorDescriptor : public UKRBuildingDescriptor
{
	GENERATED_BODY()

public:
	UKRDecorDescriptor();

	UFUNCTION( BlueprintPure, Category = "Descriptor|Decor" )
	static UStaticMesh* GetDecorMesh( TSubclassOf<UKRDecorDescriptor> inClass );

protected:
	UPROPERTY( EditDefaultsOnly, Category = "Decor" )
	TObjectPtr<UStaticMesh> mDecorMesh;
};
