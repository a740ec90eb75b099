#pragma once

#include "UI/KRInteractWidget.h"
#include "MachineWindow.generated.h"

class UWindowCalls;

/** The window of a building or a crate. The player uses it for as long as the window is open, and the window closes when the server ends the use. */
UCLASS()
class SAMPLECONTENT_API UMachineWindow : public UKRInteractWidget
{
	GENERATED_BODY()

public:
	void NativeConstruct() override;
	void NativeDestruct() override;
	void NativeTick( const FGeometry& geometry, float deltaTime ) override;

	/** Closes the window and tells the reason: another player has the object, or it cannot be used at the moment. */
	void OnUseRefused( const FString& userName );

	/** The key that has opened the window closes it. */
	UFUNCTION()
	FEventReply OnUseKey();

private:
	UWindowCalls* GetCalls() const;
	void Close();

	/** Whether the server has let the player use the object. */
	bool mIsInUse = false;
};
