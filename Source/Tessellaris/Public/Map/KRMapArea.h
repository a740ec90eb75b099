#pragma once

#include "CoreMinimal.h"
#include "Templates/SubclassOf.h"
#include "UObject/Object.h"
#include "KRMapArea.generated.h"

/** A kind of map area. */
UCLASS( Blueprintable )
class TESSELLARIS_API UKRMapAreaZoneDescriptor : public UObject
{
	GENERATED_BODY()

public:
	UFUNCTION( BlueprintPure, Category = "Map Area" )
	FString GetZoneType() const { return mZoneType; }

protected:
	UPROPERTY( EditDefaultsOnly, Category = "Map Area" )
	FString mZoneType;
};

/** A named region of the world. Each area is a subclass. */
UCLASS( Abstract, Blueprintable )
class TESSELLARIS_API UKRMapArea : public UObject
{
	GENERATED_BODY()

public:
	// For null, these log a warning and return an empty text or null.
	UFUNCTION( BlueprintPure, Category = "Map Area" )
	static FText GetAreaDisplayName( TSubclassOf<UKRMapArea> inClass );
	UFUNCTION( BlueprintPure, Category = "Map Area" )
	static FText GetUserSetAreaDisplayName( TSubclassOf<UKRMapArea> inClass );
	UFUNCTION( BlueprintPure, Category = "Map Area" )
	static TSubclassOf<UKRMapAreaZoneDescriptor> GetZoneType( TSubclassOf<UKRMapArea> inClass );

protected:
	UPROPERTY( EditDefaultsOnly, Category = "Map Area" )
	FText mDisplayName;

	UPROPERTY( EditDefaultsOnly, Category = "Map Area" )
	TSubclassOf<UKRMapAreaZoneDescriptor> mZoneType;

	/** A name that players have given the area. */
	UPROPERTY()
	FText mUserSetDisplayName;
};
