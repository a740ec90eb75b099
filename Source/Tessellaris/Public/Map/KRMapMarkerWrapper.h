#pragma once

#include "Map/KRMapMarker.h"
#include "UObject/Object.h"
#include "KRMapMarkerWrapper.generated.h"

class AActor;

/** The object that the dialog for a map marker is opened for. */
UCLASS( BlueprintType )
class TESSELLARIS_API UKRMapMarkerWrapper : public UObject
{
	GENERATED_BODY()

public:
	/** Whether the marker was added just now, as opposed to found. */
	UPROPERTY( BlueprintReadOnly, Category = "Map" )
	bool mIsNewMarker = false;

	UPROPERTY( BlueprintReadOnly, Category = "Map" )
	FMapMarker mMapMarker;

	/** What the player was looking at. */
	UPROPERTY( BlueprintReadOnly, Category = "Map" )
	TObjectPtr<AActor> mHitActor;
};
