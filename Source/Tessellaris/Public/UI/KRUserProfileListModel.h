#pragma once

#include "GameplayTagContainer.h"
#include "UI/KRGenericListModel.h"
#include "KRUserProfileListModel.generated.h"

class ULocalUserInfo;

/** Describes one row of a user's profile. It is shown only if the user and the platform have exactly the required tags. */
USTRUCT( BlueprintType )
struct TESSELLARIS_API FUserProfileRowDesc : public FTableRowBase
{
	GENERATED_BODY()

	UPROPERTY( EditAnywhere, Category = "Profile" )
	TSoftClassPtr<UUserWidget> WidgetClass;

	UPROPERTY( EditAnywhere, Category = "Profile" )
	FGameplayTagContainer RequiredUserTags;

	UPROPERTY( EditAnywhere, Category = "Profile" )
	FGameplayTagContainer RequiredPlatformTraits;
};

/** Lists the rows of a profile table that apply to a local user. Each row's object is the user. */
UCLASS( BlueprintType )
class TESSELLARIS_API UKRUserProfileListModel : public UKRGenericListModel
{
	GENERATED_BODY()

public:
	UFUNCTION( BlueprintCallable, Category = "Profile" )
	void SetLocalUserInfo( ULocalUserInfo* userInfo );
	UFUNCTION( BlueprintCallable, Category = "Profile" )
	void SetRowDescriptorTable( UDataTable* table );
	UFUNCTION( BlueprintCallable, Category = "Profile" )
	void RebuildList();

protected:
	UPROPERTY( Transient, BlueprintReadOnly, Category = "Profile" )
	TObjectPtr<ULocalUserInfo> mUserInfo;

	UPROPERTY( EditAnywhere, BlueprintReadOnly, Category = "Profile" )
	TObjectPtr<UDataTable> mRowDescTable;

private:
	void AddProfileRows();
};
