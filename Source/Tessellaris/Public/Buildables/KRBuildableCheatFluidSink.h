#pragma once

#include "Buildables/KRBuildableFactory.h"
#include "Pipes/KRFluidIntegrantInterface.h"
#include "KRBuildableCheatFluidSink.generated.h"

/** Swallows fluid, for creative play and for testing pipes. Its class has exactly one pipe connection. Rates are in cubic metres per second. */
UCLASS( Abstract )
class TESSELLARIS_API AKRBuildableCheatFluidSink : public AKRBuildableFactory, public IKRFluidIntegrantInterface
{
	GENERATED_BODY()

public:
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
	float GetSinkRate() const { return mSinkRate; }
	/** With a rate of 0, the sink swallows all that reaches it. */
	UFUNCTION( BlueprintCallable, Category = "Creative" )
	void SetSinkRate( float sinkRate );
	UFUNCTION( BlueprintPure, Category = "Creative" )
	float GetMeasuredSinkRate() const { return mMeasuredSinkRate; }

	UFUNCTION( BlueprintPure, Category = "Creative" )
	float GetMinimumContent() const { return mMinimumContent; }
	UFUNCTION( BlueprintCallable, Category = "Creative" )
	void SetMinimumContent( float minimumContent );
	UFUNCTION( BlueprintPure, Category = "Creative" )
	float GetMinimumPressure() const { return mMinimumPressure; }
	UFUNCTION( BlueprintCallable, Category = "Creative" )
	void SetMinimumPressure( float minimumPressure );
	UFUNCTION( BlueprintPure, Category = "Creative" )
	float GetMaxContent() const { return mFluidBox.MaxContent; }

protected:
	void Factory_TickProducing( float dt ) override;

private:
	UPROPERTY( SaveGame )
	bool mIsEnabled = true;

	UPROPERTY( SaveGame )
	float mSinkRate = 0.f;

	UPROPERTY()
	float mMeasuredSinkRate = 0.f;

	/** The sink works only while its box holds more than this. */
	UPROPERTY( SaveGame )
	float mMinimumContent = 0.f;

	/** The sink works only while the pressure in its box is above this. */
	UPROPERTY( SaveGame )
	float mMinimumPressure = 0.f;

	UPROPERTY()
	TObjectPtr<UKRPipeConnectionComponent> mInputConnection;

	UPROPERTY( SaveGame )
	FFluidBox mFluidBox;
};
