#pragma once

#include "Components/ActorComponent.h"
#include "DamageTypes/KRDamageOverTime.h"
#include "KRDotReceiverComponent.generated.h"

class UKRDotReceiverComponent;

DECLARE_MULTICAST_DELEGATE_OneParam( FOnDOTReceiverCreated, UKRDotReceiverComponent* );

/** One kind of damage over time that affects an actor. */
USTRUCT( BlueprintType )
struct FActiveDOT
{
	GENERATED_BODY()

	UPROPERTY( BlueprintReadOnly, Category = "Damage Over Time" )
	TSubclassOf<UKRDamageOverTime> DotClass;

	/** The actors that cause the damage. They take turns, so more sources do not hurt more. */
	UPROPERTY( BlueprintReadOnly, Category = "Damage Over Time" )
	TArray<TObjectPtr<AActor>> SourceActors;

	/** The world time of the last application, or of the registration before the first. */
	float LastDamageTime = -1.f;
	int32 NextSourceIndex = 0;
	/** The last source has left. The next tick drops the entry, unless a source comes back before. */
	bool PendingRemoval = false;
};

/** Applies damage over time to its owner, and tells a player character whether it stands in gas. It works on the server only, and ticks only with entries. */
UCLASS( ClassGroup = ( Custom ), meta = ( BlueprintSpawnableComponent ) )
class TESSELLARIS_API UKRDotReceiverComponent : public UActorComponent
{
	GENERATED_BODY()

public:
	UKRDotReceiverComponent();

	void BeginPlay() override;
	void TickComponent( float deltaTime, ELevelTick tickType, FActorComponentTickFunction* thisTickFunction ) override;

	/** Adds a source, unless the class filters the owner out. The first damage comes one interval after the first source. */
	UFUNCTION( BlueprintCallable, Category = "Damage Over Time" )
	void RegisterActiveDOT( TSubclassOf<UKRDamageOverTime> DotClass, AActor* SourceActor );
	UFUNCTION( BlueprintCallable, Category = "Damage Over Time" )
	void UnregisterActiveDOT( TSubclassOf<UKRDamageOverTime> DotClass, AActor* SourceActor );
	/** Forgets all sources. The next tick clears the owner's gas state. */
	UFUNCTION( BlueprintCallable, Category = "Damage Over Time" )
	void ClearAllDOTs() { mActiveDOTs.Empty(); }
	UFUNCTION( BlueprintPure, Category = "Damage Over Time" )
	TArray<FActiveDOT> GetActiveDOTs() const { return mActiveDOTs; }

	/** Makes the component tick if it has entries, and not otherwise. */
	void UpdateTickState();

	/** Broadcast for the receivers of all worlds when they begin play. */
	static FOnDOTReceiverCreated OnDOTReceiverCreated;

private:
	/** Returns whether a call may change the entries, and logs an error for a missing class or source. The action names the call in that line. */
	bool CanChangeEntry( const TCHAR* action, const UClass* dotClass, const AActor* sourceActor ) const;
	FActiveDOT* FindEntry( const UClass* dotClass );
	void ApplyDamageIfDue( const UClass* dotClass );
	void UpdateGasState() const;

	UPROPERTY()
	TArray<FActiveDOT> mActiveDOTs;
};
