#pragma once

#include "UI/KRGridNavigationHelper.h"
#include "KRTreeNavigationHelper.generated.h"

/**
 * Moves the focus across widgets that lie anywhere, such as the nodes of a research tree. Content gives it the nodes.
 *
 * Among the nodes in the direction, it prefers a near one and one straight ahead. UI.TreeNavigationClosenessFactor says how much the distance counts.
 */
UCLASS()
class TESSELLARIS_API UKRTreeNavigationHelper : public UUserWidget
{
	GENERATED_BODY()

public:
	/** Replaces the nodes, and makes each of them ask this widget when a key moves the focus out of it. */
	UFUNCTION( BlueprintCallable, Category = "Navigation" )
	void SetupNavigation( const TArray<UWidget*>& widgets );
	/** Returns the node that the focus moves to. Returns null, and broadcasts mOnNavigateBorder, if there is none in the direction. */
	UFUNCTION( BlueprintCallable, Category = "Navigation" )
	UWidget* DoNavigation( EUINavigation NavigationDirection );

	UPROPERTY( BlueprintAssignable, Category = "Navigation" )
	FOnNavigateBorder mOnNavigateBorder;

private:
	TArray<TWeakObjectPtr<UWidget>> mNodes;
};
