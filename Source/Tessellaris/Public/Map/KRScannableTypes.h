#pragma once

#include "Resources/KRResourceDescriptor.h"
#include "Resources/KRResourceNodeType.h"
#include "KRScannableTypes.generated.h"

/** A resource, and the kind of node at which the resource scanner finds it. */
USTRUCT( BlueprintType )
struct TESSELLARIS_API FScannableResourcePair
{
	GENERATED_BODY()

	bool operator==( const FScannableResourcePair& other ) const
	{
		return ResourceDescriptor.Get() == other.ResourceDescriptor.Get() && ResourceNodeType == other.ResourceNodeType;
	}

	UPROPERTY( EditAnywhere, BlueprintReadWrite, Category = "Scanning", SaveGame )
	TSubclassOf<UKRResourceDescriptor> ResourceDescriptor;

	UPROPERTY( EditAnywhere, BlueprintReadWrite, Category = "Scanning", SaveGame )
	EResourceNodeType ResourceNodeType = EResourceNodeType::Node;
};

/** An item that object scanners can find, and the classes of the scanners that may. */
USTRUCT( BlueprintType )
struct TESSELLARIS_API FScannableObjectData
{
	GENERATED_BODY()

	UPROPERTY( EditAnywhere, BlueprintReadWrite, Category = "Scanning", SaveGame )
	TSubclassOf<UKRItemDescriptor> ItemDescriptor;

	UPROPERTY( EditAnywhere, BlueprintReadWrite, Category = "Scanning", SaveGame )
	TArray<TSubclassOf<AActor>> ActorsAllowedToScan;
};
