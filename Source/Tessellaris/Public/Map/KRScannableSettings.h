#pragma once

#include "Engine/DeveloperSettings.h"
#include "Templates/SubclassOf.h"
#include "UObject/SoftObjectPtr.h"
#include "KRScannableSettings.generated.h"

class AActor;
class UKRItemDescriptor;

/** A list of items. */
USTRUCT()
struct TESSELLARIS_API FItemDescriptors
{
	GENERATED_BODY()

	UPROPERTY( EditAnywhere, Category = "Scanning" )
	TArray<TSoftClassPtr<UKRItemDescriptor>> ItemDescriptors;
};

/** What scanners can find without an unlock. */
UCLASS( config=Game, defaultconfig, meta=(DisplayName="Scannable Settings") )
class TESSELLARIS_API UKRScannableSettings : public UDeveloperSettings
{
	GENERATED_BODY()

public:
	/** Returns the items that the scanner can look for from the start, each once. An entry that is no item gives null. */
	UFUNCTION( BlueprintPure, Category = "Scanning" )
	TArray<TSubclassOf<UKRItemDescriptor>> GetStartingScannableObjects( const UObject* scannerObject ) const;

	/** Classes that count as hostile creatures although they are none. */
	UPROPERTY( config, EditAnywhere, Category = "Scanning" )
	TArray<TSoftClassPtr<AActor>> mAdditionalHostileCreatureClasses;

	/** The items for each class of scanner. They hold for its subclasses too. */
	UPROPERTY( config, EditAnywhere, Category = "Scanning" )
	TMap<TSoftClassPtr<UObject>, FItemDescriptors> mStartingScannableObjects;
};
