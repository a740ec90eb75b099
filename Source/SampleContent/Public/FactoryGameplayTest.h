#pragma once

#include "Tests/KRGameplayTest.h"
#include "FactoryGameplayTest.generated.h"

class AKRBuildable;
class AKRBuildableFactory;
class AKRBuildablePipeReservoir;
class AKRBuildableStorage;
class UKRBlueprintDescriptor;
class UKRItemDescriptor;
class UKRRecipe;

/** What the gameplay test of a factory builds, and where. The events of its content class do the work (UGameplayTestEvents). */
UCLASS( Abstract )
class SAMPLECONTENT_API UFactoryGameplayTest : public UKRGameplayTest
{
	GENERATED_BODY()

public:
	/** The middle of the site, which should be free ground. */
	UPROPERTY( EditDefaultsOnly, Category = "Factory" )
	FVector mSite = FVector::ZeroVector;

	/** A foundation, with the recipe that it is built with. */
	UPROPERTY( EditDefaultsOnly, Category = "Factory" )
	TSubclassOf<AKRBuildable> mFloorClass;
	UPROPERTY( EditDefaultsOnly, Category = "Factory" )
	TSubclassOf<UKRRecipe> mFloorRecipe;

	/** A machine that makes a solid item, the belt for it, and the store at its end. */
	UPROPERTY( EditDefaultsOnly, Category = "Factory" )
	TSubclassOf<AKRBuildable> mMachineClass;
	UPROPERTY( EditDefaultsOnly, Category = "Factory" )
	TSubclassOf<UKRRecipe> mMachineRecipe;
	UPROPERTY( EditDefaultsOnly, Category = "Factory" )
	TSubclassOf<AKRBuildable> mBeltClass;
	UPROPERTY( EditDefaultsOnly, Category = "Factory" )
	TSubclassOf<AKRBuildable> mStoreClass;

	/** A machine that makes a fluid, the pipe for it, and the tank at its end. */
	UPROPERTY( EditDefaultsOnly, Category = "Factory" )
	TSubclassOf<AKRBuildable> mFluidMachineClass;
	UPROPERTY( EditDefaultsOnly, Category = "Factory" )
	TSubclassOf<UKRRecipe> mFluidMachineRecipe;
	UPROPERTY( EditDefaultsOnly, Category = "Factory" )
	TSubclassOf<AKRBuildable> mPipeClass;
	UPROPERTY( EditDefaultsOnly, Category = "Factory" )
	TSubclassOf<AKRBuildable> mTankClass;

	UPROPERTY( EditDefaultsOnly, Category = "Factory" )
	TSubclassOf<AKRBuildable> mGeneratorClass;
	UPROPERTY( EditDefaultsOnly, Category = "Factory" )
	TSubclassOf<UKRItemDescriptor> mFuel;

	// What stands. The machines and the generator must all have produced, and the store and the tank must hold something.
	UPROPERTY( Transient )
	TArray<TObjectPtr<AKRBuildableFactory>> mIdleMachines;
	UPROPERTY( Transient )
	TObjectPtr<AKRBuildableStorage> mStore;
	UPROPERTY( Transient )
	TObjectPtr<AKRBuildablePipeReservoir> mTank;

	/** The blueprint that the test has saved, until it deletes it. */
	UPROPERTY( Transient )
	TObjectPtr<UKRBlueprintDescriptor> mBlueprint;
};
