#pragma once

#include "Kismet/BlueprintFunctionLibrary.h"
#include "OptionsEvents.generated.h"

class UKRDynamicOptionsRow;
class UKROptionsValueController;

/** The bodies of the events that the rows of the options menu and their controls answer. */
UCLASS()
class SAMPLECONTENT_API UOptionsEvents : public UBlueprintFunctionLibrary
{
	GENERATED_BODY()

public:
	/** Shows the option's name and puts the control into the row. */
	UFUNCTION()
	static void InitRow( UKRDynamicOptionsRow* row );
	UFUNCTION()
	static void RefreshRow( UKRDynamicOptionsRow* row );
	/** Says whether the value waits for a restart, and whether other settings have left the video quality preset. */
	UFUNCTION()
	static void RefreshState( UKRDynamicOptionsRow* row );
	/** Moves the rows of the sub-options into the row. */
	UFUNCTION()
	static void ShowSubOptions( UKRDynamicOptionsRow* row );

	UFUNCTION()
	static void ShowValue( UKROptionsValueController* controller );
	/** Changes a check box. */
	UFUNCTION()
	static void ToggleValue( UKROptionsValueController* controller );
	/** These two choose the next or the previous entry of a selection, or move a slider by a twentieth. */
	UFUNCTION()
	static void IncreaseValue( UKROptionsValueController* controller );
	UFUNCTION()
	static void DecreaseValue( UKROptionsValueController* controller );
	/** Chooses the default value. */
	UFUNCTION()
	static void ResetValue( UKROptionsValueController* controller );
};
