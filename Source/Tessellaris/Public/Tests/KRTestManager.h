#pragma once

#include "KRSubsystem.h"
#include "Save/KRSaveInterface.h"
#include "Templates/SubclassOf.h"
#include "Tests/KRGameplayTest.h"
#include "UObject/SoftObjectPtr.h"
#include "KRTestManager.generated.h"

class AKRBuildableGeneratorFuel;
class AKRBuildableManufacturer;
class UKRInventoryComponent;
class UKRItemDescriptor;
class UKRPowerConnectionComponent;
class UKRPowerInfoComponent;

/** A machine that the test manager keeps supplied. */
USTRUCT( BlueprintType )
struct TESSELLARIS_API FKRTestBuildableDescriptor_Manufacturer
{
	GENERATED_BODY()

	UPROPERTY( BlueprintReadWrite, Category = "Gameplay Test" )
	TObjectPtr<AKRBuildableManufacturer> Buildable;

	/** Whether the inputs are kept full of the recipe's ingredients. */
	UPROPERTY( BlueprintReadWrite, Category = "Gameplay Test" )
	bool AutoSaturateInputs = false;

	/** Whether the outputs are kept empty. */
	UPROPERTY( BlueprintReadWrite, Category = "Gameplay Test" )
	bool AutoConsumeOutputs = false;
};

/** A generator that the test manager keeps supplied. */
USTRUCT( BlueprintType )
struct TESSELLARIS_API FKRTestBuildableDescriptor_GeneratorFuel
{
	GENERATED_BODY()

	UPROPERTY( BlueprintReadWrite, Category = "Gameplay Test" )
	TObjectPtr<AKRBuildableGeneratorFuel> Buildable;

	/** The fuel that is refilled; null for none. */
	UPROPERTY( BlueprintReadWrite, Category = "Gameplay Test" )
	TSubclassOf<UKRItemDescriptor> FuelItemDescriptor;

	UPROPERTY( BlueprintReadWrite, Category = "Gameplay Test" )
	bool AutoSaturateSupplementalResource = false;

	/** Whether the waste is removed. */
	UPROPERTY( BlueprintReadWrite, Category = "Gameplay Test" )
	bool AutoConsumeOutputs = false;
};

/**
 * Runs gameplay tests in a running world, and reports them in the log. It keeps the machines that the tests build supplied with power and items.
 *
 * It is spawned only where the command line or the URL asks for it, and does its work on the server.
 */
UCLASS( Config = Game )
class TESSELLARIS_API AKRTestManager : public AKRSubsystem, public IKRSaveInterface
{
	GENERATED_BODY()

public:
	AKRTestManager();

	static AKRTestManager* Get( UWorld* world );
	UFUNCTION( BlueprintPure, Category = "Subsystem", meta=(WorldContext="worldContext") )
	static AKRTestManager* Get( const UObject* worldContext );

	/** Returns whether the command line or the world's URL asks for gameplay tests, or automation tests are running. */
	static bool ShouldSpawnForWorld( const UWorld* world );
	/** Returns the name of the test that the world's URL starts; empty for none. */
	static FString GetWorldGameplayTestName( const UWorld* world );

	// AActor
	void BeginPlay() override;
	void Tick( float dt ) override;
	/** Lets each test write its state and its report. */
	void DisplayDebug( UCanvas* canvas, const FDebugDisplayInfo& debugDisplay, float& YL, float& YPos ) override;

	// IKRSaveInterface
	void PreSaveGame_Implementation( int32 saveVersion, int32 gameVersion ) override {}
	void PostSaveGame_Implementation( int32 saveVersion, int32 gameVersion ) override {}
	void PreLoadGame_Implementation( int32 saveVersion, int32 gameVersion ) override {}
	void PostLoadGame_Implementation( int32 saveVersion, int32 gameVersion ) override {}
	void GatherDependencies_Implementation( TArray<UObject*>& out_dependentObjects ) override;
	bool NeedTransform_Implementation() override { return false; }
	bool ShouldSave_Implementation() const override { return true; }

	// --- Tests ---

	/** Finds a test of the content by its name, such as "Test_Factory", or by its object path. Returns null if there is none. */
	static TSubclassOf<UKRGameplayTest> FindGameplayTestByName( const FString& name );
	/** Appends all tests, native and of the content, that can be run and have at least the given flags. */
	static void ScanForGameplayTests( EKRGameplayTestFlags flags, TArray<TSubclassOf<UKRGameplayTest>>& out_gameplayTests );

	/** Starts a test, and returns it; null if the class is none that can be run. Server only. */
	UFUNCTION( BlueprintCallable, Category = "Gameplay Test" )
	UKRGameplayTest* RunGameplayTest( TSubclassOf<UKRGameplayTest> gameplayTest );

	/** Appends the tests that have started and have not been removed yet. */
	UFUNCTION( BlueprintPure, Category = "Gameplay Test" )
	void GetRunningGameplayTests( TArray<UKRGameplayTest*>& out_gameplayTests ) const;

	// --- Supplies ---

	/** These two keep a building supplied from now on. A building that is registered already gets the new settings. */
	UFUNCTION( BlueprintCallable, Category = "Gameplay Test" )
	void RegisterTestManufacturer( const FKRTestBuildableDescriptor_Manufacturer& manufacturerData );
	UFUNCTION( BlueprintCallable, Category = "Gameplay Test" )
	void RegisterTestGenerator( const FKRTestBuildableDescriptor_GeneratorFuel& generatorData );

	/** Returns the connection that supplies any amount of power. */
	UFUNCTION( BlueprintPure, Category = "Gameplay Test" )
	UKRPowerConnectionComponent* GetCheatPowerSourceConnection() const { return mCheatPowerSourceConnection; }
	/** Returns the connection that takes any amount of power, so that generators always have a reason to run. */
	UFUNCTION( BlueprintPure, Category = "Gameplay Test" )
	UKRPowerConnectionComponent* GetCheatPowerSinkConnection() const { return mCheatPowerSinkConnection; }

	/** Fills a slot with an item, and first removes any other item from it. A locked inventory stays as it is. */
	static void SaturateInventorySlot( UKRInventoryComponent* inventory, int32 slot, TSubclassOf<UKRItemDescriptor> item );

private:
	// The steps of Tick.
	void TickPowerInfo();
	void TickTestGenerators();
	void TickTestManufacturers();
	void TickGameplayTests( float dt );

	/** Logs the report of a test that has finished. */
	void OnGameplayTestStateChanged( UKRGameplayTest* gameplayTest );

	/** The map that a test runner should open for tests that name none, with its URL options. The game does not read them. */
	UPROPERTY( Config )
	TSoftObjectPtr<UWorld> mDefaultTestMap;

	UPROPERTY( Config )
	FString mDefaultTestMapOptions;

	UPROPERTY()
	TObjectPtr<UKRPowerInfoComponent> mCheatPowerSourcePowerInfo;

	UPROPERTY()
	TObjectPtr<UKRPowerInfoComponent> mCheatPowerSinkPowerInfo;

	UPROPERTY()
	TObjectPtr<UKRPowerConnectionComponent> mCheatPowerSourceConnection;

	UPROPERTY()
	TObjectPtr<UKRPowerConnectionComponent> mCheatPowerSinkConnection;

	UPROPERTY( Transient )
	TArray<FKRTestBuildableDescriptor_Manufacturer> mTestManufacturers;

	UPROPERTY( Transient )
	TArray<FKRTestBuildableDescriptor_GeneratorFuel> mTestGenerators;

	/** In the order of their start. */
	UPROPERTY( Transient )
	TArray<TObjectPtr<UKRGameplayTest>> mActiveGameplayTests;
};
