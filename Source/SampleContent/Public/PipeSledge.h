#pragma once

#include "Pipes/KRPipeBuilder.h"
#include "PipeSledge.generated.h"

struct FInputActionValue;
class UInputAction;

/** A pipe builder that is ready whenever somebody sits in it and it stands. */
UCLASS()
class SAMPLECONTENT_API APipeSledge : public AKRPipeBuilder
{
	GENERATED_BODY()

public:
	void Tick( float deltaTime ) override;

protected:
	void AddInputBindings( UInputComponent* inputComponent ) override;

private:
	void Input_Look( const FInputActionValue& value );
	void Input_Build( const FInputActionValue& value );
	void Input_Move( const FInputActionValue& value );

	/** Lays a pipeline to where the driver looks, and takes the sledge there. */
	UPROPERTY( EditDefaultsOnly, Category = "Input" )
	TObjectPtr<UInputAction> mBuildAction;

	/** Only takes the sledge there. */
	UPROPERTY( EditDefaultsOnly, Category = "Input" )
	TObjectPtr<UInputAction> mMoveAction;
};
