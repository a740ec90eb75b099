#pragma once

#include "Buildables/KRBuildableFactory.h"
#include "Pipes/KRFluidIntegrantInterface.h"
#include "KRBuildableCheatFluidSpawner.generated.h"

/** Gives one fluid without end, for creative play and for testing pipes. Its class has exactly one pipe connection. Rates are in cubic metres per second. */
UCLASS( Abstract )
class TESSELLARIS_API AKRBuildableCheatFluidSpawner : public AKRBuildableFactory, public IKRFluidIntegrantInterface
{
	GENERATED_BODY()

public:
	void Factory_Tick( float dt ) override;
	void GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const override;
	void GetConditionalReplicatedProps( TArray<FKRCondReplicatedProperty>& outProps ) const override;
	void BeginPlay() override;
	void EndPlay( const EEndPlayReason::Type endPlayReason ) override;

	FFluidBox* GetFluidBox() override { return &mFluidBox; }
	TArray<UKRPipeConnectionComponent*> GetPipeConnections() override;

	UFUNCTION( BlueprintPure, Category = "Creative" )
	bool IsEnabled() const { return mIsEnabled; }
	UFUNCTION( BlueprintCallable, Category = "Creative" )
	void SetEnabled( bool isEnabled );

	UFUNCTION( BlueprintPure, Category = "Creative" )
	float GetSpawnRate() const { return mSpawnRate; }
	/** With a rate of 0, the spawner gives all that the network takes. */
	UFUNCTION( BlueprintCallable, Category = "Creative" )
	void SetSpawnRate( float spawnRate );
	UFUNCTION( BlueprintPure, Category = "Creative" )
	float GetMeasuredSpawnRate() const { return mMeasuredSpawnRate; }

	UFUNCTION( BlueprintPure, Category = "Creative" )
	float GetPressure() const { return mPressure; }
	UFUNCTION( BlueprintCallable, Category = "Creative" )
	void SetPressure( float pressure );

	UFUNCTION( BlueprintPure, Category = "Creative" )
	TSubclassOf<UKRItemDescriptor> GetResourceType() const { return mResourceType; }
	/** Gives the network this fluid, and flushes it first if the fluid changes. The spawner works only while its network carries its fluid. Server only. */
	UFUNCTION( BlueprintCallable, Category = "Creative" )
	void SetResourceType( TSubclassOf<UKRItemDescriptor> type );

protected:
	void Factory_TickProducing( float dt ) override;

private:
	UPROPERTY( SaveGame )
	bool mIsEnabled = true;

	UPROPERTY( SaveGame, Replicated )
	TSubclassOf<UKRItemDescriptor> mResourceType;

	UPROPERTY( SaveGame )
	float mSpawnRate = 0.f;

	UPROPERTY()
	float mMeasuredSpawnRate = 0.f;

	/** The head that the spawner adds to its network, in metres. */
	UPROPERTY( SaveGame )
	float mPressure = 0.f;

	UPROPERTY()
	TObjectPtr<UKRPipeConnectionComponent> mOutputConnection;

	UPROPERTY( SaveGame )
	FFluidBox mFluidBox;
};
