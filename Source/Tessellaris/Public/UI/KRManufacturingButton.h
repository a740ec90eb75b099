#pragma once

#include "Blueprint/UserWidget.h"
#include "KRManufacturingButton.generated.h"

class UButton;

DECLARE_DYNAMIC_MULTICAST_DELEGATE_OneParam( FManufacturePressed, float, produceMultiplier );

/** The button that a player holds to craft at a work bench. */
UCLASS()
class TESSELLARIS_API UKRManufacturingButton : public UUserWidget
{
	GENERATED_BODY()

public:
	void NativeTick( const FGeometry& geometry, float deltaTime ) override;

	/** Names the button that the player holds, which must not be null. */
	UFUNCTION( BlueprintCallable, Category = "Manufacturing" )
	void SetButton( UButton* inButton );
	UFUNCTION( BlueprintCallable, Category = "Manufacturing" )
	void OnPressedButton() { mIsHeld = true; }
	UFUNCTION( BlueprintCallable, Category = "Manufacturing" )
	void OnReleasedButton() { mIsHeld = false; }

	/** Sets how long the button is held for each product, in seconds. With 0 or less, every frame gives one. */
	void SetHoldTime( float time ) { mHoldTime = time; }

	/** Broadcast each time the button has been held for the hold time, which is the parameter. */
	UPROPERTY( BlueprintAssignable, Category = "Manufacturing" )
	FManufacturePressed OnManufacturePressed;

private:
	bool mIsHeld = false;
	float mHoldTime = 0.f;
	/** Seconds since the button was pressed, or since the last broadcast. */
	float mHeldTime = 0.f;

	UPROPERTY( Transient )
	TObjectPtr<UButton> mButton;
};
