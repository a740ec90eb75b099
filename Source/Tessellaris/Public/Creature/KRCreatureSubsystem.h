#pragma once

#include "KRSubsystem.h"
#include "KRCreatureSubsystem.generated.h"

class AKRCreature;

/** What happens to the creatures that are already in the world when their kind is replaced or switched off. */
UENUM( BlueprintType )
enum class ECreatureReplaceAction : uint8
{
	NOTHING,
	KILL,
	DESTROY
};

/** Decides which creatures are awake. */
UCLASS()
class TESSELLARIS_API AKRCreatureSubsystem : public AKRSubsystem
{
	GENERATED_BODY()

public:
	static AKRCreatureSubsystem* Get( UWorld* world );
	UFUNCTION( BlueprintPure, Category = "Subsystem", meta=(WorldContext="worldContext") )
	static AKRCreatureSubsystem* Get( const UObject* worldContext );

	// TODO(Creature): when the switch changes, apply the action to the arachnids that are in the world.
	void SetArachnidCreaturesDisabled( bool disabled, ECreatureReplaceAction replaceAction ) { mArachnidCreaturesDisabled = disabled; }
	bool GetArachnidCreaturesDisabled() const { return mArachnidCreaturesDisabled; }

	/** Returns whether exactly this class is protected. Homing ammunition prefers other targets. */
	UFUNCTION( BlueprintPure, Category = "Creature" )
	bool IsProtectedCreature( TSubclassOf<AKRCreature> creatureClass ) const;

protected:
	UPROPERTY( EditDefaultsOnly, Category = "Creature" )
	TArray<TSubclassOf<AKRCreature>> mProtectedCreatures;

private:
	bool mArachnidCreaturesDisabled = false;
};
