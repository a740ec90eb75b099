#pragma once

#include "Blueprint/UserWidget.h"
#include "Components/VerticalBox.h"
#include "KRMultiplayerVerticalBox.generated.h"

/** What the button of a multiplayer entry does. */
UENUM( BlueprintType )
enum class EMultiplayerButtonType : uint8
{
	MBT_Join,
	MBT_SendInvite,
	MBT_JoinInvite,
	MBT_ManagePlayers,
};

/** An entry of a multiplayer list, such as a friend or an invite. Content fills and shows it. */
UCLASS()
class TESSELLARIS_API UKRWidgetMultiplayer : public UUserWidget
{
	GENERATED_BODY()

public:
	UPROPERTY( EditAnywhere, BlueprintReadWrite, Category = "Multiplayer" )
	bool mIsOnline = false;

	/** Whether the person plays this game. */
	UPROPERTY( EditAnywhere, BlueprintReadWrite, Category = "Multiplayer" )
	bool mIsPlayingBrassmeadows = false;

	UPROPERTY( EditAnywhere, BlueprintReadWrite, Category = "Multiplayer" )
	FString mTitle;

	UPROPERTY( EditAnywhere, BlueprintReadWrite, Category = "Multiplayer" )
	EMultiplayerButtonType mMultiplayerButtonType = EMultiplayerButtonType::MBT_Join;
};

/** A vertical box of UKRWidgetMultiplayer entries. */
UCLASS()
class TESSELLARIS_API UKRMultiplayerVerticalBox : public UVerticalBox
{
	GENERATED_BODY()

public:
	/**
	 * Sorts the children: first who plays this game, then who is online, then by title. Children that are no entries come last, in their old order.
	 * The slots keep their layout, and the children move between them. Does nothing unless the box has been built.
	 */
	UFUNCTION( BlueprintCallable, Category = "Multiplayer" )
	void Sort();
};
