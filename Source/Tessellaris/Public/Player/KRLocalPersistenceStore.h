#pragma once

#include "CoreMinimal.h"
#include "Tickable.h"
#include "UObject/Object.h"
#include "KRLocalPersistenceStore.generated.h"

/** What the local persistence store keeps under one identifier. */
USTRUCT( BlueprintType )
struct TESSELLARIS_API FKRLocalPersistenceStoreEntry
{
	GENERATED_BODY()

	/** The seconds after which the store drops the entry. At 0 or less, it stays until it is removed. */
	UPROPERTY( BlueprintReadWrite, Category = "Persistence" )
	float ValidTime = 0.f;

	UPROPERTY( BlueprintReadWrite, Category = "Persistence" )
	TArray<FString> StringData;

	UPROPERTY( BlueprintReadWrite, Category = "Persistence" )
	TArray<float> NumberData;

	UPROPERTY( BlueprintReadWrite, Category = "Persistence" )
	TArray<TObjectPtr<UObject>> ObjectData;

	/** The platform time at which the entry was stored. The store sets it. */
	double StoredTime = 0.0;
};

/** Data that content carries from map to map within one run of the process. Identifiers are compared without regard to case. */
UCLASS( BlueprintType )
class TESSELLARIS_API UKRLocalPersistenceStore : public UObject, public FTickableGameObject
{
	GENERATED_BODY()

public:
	/** Stores an entry and starts its lifetime. Returns false, and changes nothing, if the identifier is taken and may not be overwritten. */
	UFUNCTION( BlueprintCallable, Category = "Persistence" )
	bool StoreData( const FString& HumanReadableIdentifier, FKRLocalPersistenceStoreEntry data, bool bOverwriteIfDuplicate );
	/** Returns false, and leaves outData as it is, if there is no such entry. */
	UFUNCTION( BlueprintCallable, Category = "Persistence" )
	bool GetStoredData( const FString& HumanReadableIdentifier, FKRLocalPersistenceStoreEntry& outData ) const;
	/** Returns whether there was such an entry. */
	UFUNCTION( BlueprintCallable, Category = "Persistence" )
	bool RemoveStoredData( const FString& HumanReadableIdentifier );

	/** Drops the entries whose time is over, at most once in a frame. */
	void Tick( float deltaTime ) override;
	bool IsTickable() const override { return !mLocalStore.IsEmpty(); }
	TStatId GetStatId() const override { RETURN_QUICK_DECLARE_CYCLE_STAT( UKRLocalPersistenceStore, STATGROUP_Tickables ); }

private:
	UPROPERTY()
	TMap<FString, FKRLocalPersistenceStoreEntry> mLocalStore;

	uint64 mLastTickedFrame = TNumericLimits<uint64>::Max();
};
