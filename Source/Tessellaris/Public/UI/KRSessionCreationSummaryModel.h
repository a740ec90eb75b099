#pragma once

#include "CommonSessionTypes.h"
#include "UI/KRGenericListModel.h"
#include "KRSessionCreationSummaryModel.generated.h"

/** Shows one aspect of the session that is about to be created. Subclasses fill their entry from the settings. */
UCLASS( BlueprintType, Blueprintable )
class TESSELLARIS_API UKRSessionCreationSummaryItemModel : public UKRGenericListEntryModel
{
	GENERATED_BODY()

public:
	UFUNCTION( BlueprintNativeEvent, Category = "Session" )
	void SetSessionCreationSettings( const FCommonSessionCreationSettings& settings );
};

/** Describes one row of the summary of a new session. */
USTRUCT( BlueprintType )
struct TESSELLARIS_API FSessionValidationInfoRowDescriptor : public FTableRowBase
{
	GENERATED_BODY()

	UPROPERTY( EditAnywhere, Category = "Session" )
	TSoftClassPtr<UUserWidget> WidgetClass;

	/** Without it, the row has no object. */
	UPROPERTY( EditAnywhere, Category = "Session" )
	TSoftClassPtr<UKRSessionCreationSummaryItemModel> ModelClass;
};

/** Lists the settings with which a session is about to be created. Its rows are made once, when it is created. */
UCLASS( BlueprintType )
class TESSELLARIS_API UKRSessionCreationSummaryModel : public UKRGenericListModel
{
	GENERATED_BODY()

public:
	void PostInitProperties() override;

	/** Passes new settings on to the rows. Settings that differ only in their initial attributes count as unchanged. */
	UFUNCTION( BlueprintCallable, Category = "Session" )
	void SetSessionCreationSettings( const FCommonSessionCreationSettings& settings );

protected:
	UPROPERTY( Transient, BlueprintReadOnly, Category = "Session" )
	FCommonSessionCreationSettings mSessionCreationSettings;

private:
	void CreateModelFields();
};
