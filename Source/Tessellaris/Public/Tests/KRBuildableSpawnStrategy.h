#pragma once

#include "Templates/SubclassOf.h"
#include "UObject/Object.h"
#include "KRBuildableSpawnStrategy.generated.h"

class AKRBuildable;
class UKRRecipe;

/** Prepares the buildings that a gameplay test spawns. */
UCLASS( Blueprintable, EditInlineNew )
class TESSELLARIS_API UKRBuildableSpawnStrategy : public UObject
{
	GENERATED_BODY()

public:
	/** Returns whether the strategy prepares this building. Of several strategies, only the first compatible one is used. */
	virtual bool IsCompatibleWith( AKRBuildable* buildable ) const { return K2_IsCompatibleWith( buildable ); }
	/** Called before the building begins play. */
	virtual void PreSpawnBuildable( AKRBuildable* buildable );
	/** Called when the building has begun play. */
	virtual void PostSpawnBuildable( AKRBuildable* buildable ) {}

	UFUNCTION( BlueprintNativeEvent, Category = "Test" )
	bool K2_IsCompatibleWith( AKRBuildable* buildable ) const;
	/** These two are called after the native function of the same name. */
	UFUNCTION( BlueprintImplementableEvent, Category = "Test" )
	void K2_PreSpawnBuildable( AKRBuildable* buildable );
	UFUNCTION( BlueprintImplementableEvent, Category = "Test" )
	void K2_PostSpawnBuildable( AKRBuildable* buildable );

	/** The recipe that the building counts as built with; null leaves it as it is. */
	UPROPERTY( EditAnywhere, BlueprintReadWrite, Category = "Test" )
	TSubclassOf<UKRRecipe> mBuiltWithRecipe;

	UPROPERTY( EditAnywhere, BlueprintReadWrite, Category = "Test" )
	bool mPlayBuildEffect = false;
};
