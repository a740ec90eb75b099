/*
 * Holds three saved references to target points and has no logic to walk or change the path.
 */
#pragma once

#include "Save/KRSaveInterface.h"
#include "WheeledVehicles/KRTargetPoint.h"
#include "KRTargetPointLinkedList.generated.h"

/** A vehicle's path as older saves hold it. */
UCLASS()
class TESSELLARIS_API UKRTargetPointLinkedList : public UObject, public IKRSaveInterface
{
	GENERATED_BODY()

public:
	bool ShouldSave_Implementation() const override { return true; }

	/* Loading matches properties by name, so renaming one without a redirect loses its saved
	   value. */
	UPROPERTY( SaveGame )
	TObjectPtr<AKRTargetPoint> mFirst;

	UPROPERTY( SaveGame )
	TObjectPtr<AKRTargetPoint> mLast;

	UPROPERTY( SaveGame )
	TObjectPtr<AKRTargetPoint> mCurrentTarget;
};
