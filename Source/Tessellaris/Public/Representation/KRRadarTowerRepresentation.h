#pragma once

#include "Net/Serialization/FastArraySerializer.h"
#include "Representation/KRActorRepresentation.h"
#include "Resources/KRItemDescriptor.h"
#include "UObject/StructOpsTypeTraits.h"
#include "KRRadarTowerRepresentation.generated.h"

/** How many actors of one kind a radar tower has found. */
USTRUCT( BlueprintType )
struct TESSELLARIS_API FScanObjectPair : public FFastArraySerializerItem
{
	GENERATED_BODY()

	UPROPERTY( BlueprintReadOnly, Category = "Radar Tower" )
	TSubclassOf<UKRItemDescriptor> ItemDescriptor;

	UPROPERTY( BlueprintReadOnly, Category = "Radar Tower" )
	int32 NumActorsFound = 0;
};

/** All that a radar tower has found. */
USTRUCT()
struct TESSELLARIS_API FScanObjectPairArray : public FFastArraySerializer
{
	GENERATED_BODY()

	bool NetDeltaSerialize( FNetDeltaSerializeInfo& info ) { return FastArrayDeltaSerialize( Items, info, *this ); }

	UPROPERTY()
	TArray<FScanObjectPair> Items;
};

template<> struct TStructOpsTypeTraits<FScanObjectPairArray> : public TStructOpsTypeTraitsBase2<FScanObjectPairArray>
{
	enum
	{
		WithNetDeltaSerializer = true
	};
};

/** The representation of a radar tower, which also tells every client what the tower has found. */
UCLASS()
class TESSELLARIS_API UKRRadarTowerRepresentation : public UKRActorRepresentation
{
	GENERATED_BODY()

public:
	void GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const override;

	/** Replaces the finds. Clients get them with the next refresh of the representation. */
	void UpdateScannedActors( const TMap<TSubclassOf<UKRItemDescriptor>, int32>& foundActors );

	// These append to their arrays.
	UFUNCTION( BlueprintCallable, Category = "Radar Tower" )
	void GetFoundWeakSignals( TArray<FScanObjectPair>& out_weakSignals ) const;
	UFUNCTION( BlueprintCallable, Category = "Radar Tower" )
	void GetFoundFauna( TArray<TSubclassOf<UKRItemDescriptor>>& out_fauna ) const { AppendFoundClasses( EScannableActorType::RTWOT_Fauna, out_fauna ); }
	UFUNCTION( BlueprintCallable, Category = "Radar Tower" )
	void GetFoundFlora( TArray<TSubclassOf<UKRItemDescriptor>>& out_flora ) const { AppendFoundClasses( EScannableActorType::RTWOT_Flora, out_flora ); }

private:
	void AppendFoundClasses( EScannableActorType type, TArray<TSubclassOf<UKRItemDescriptor>>& out_classes ) const;

	UPROPERTY( Replicated )
	FScanObjectPairArray mFoundActors;
};
