#pragma once

#include "Blueprint/UserWidget.h"
#include "KRGridNavigationHelper.generated.h"

DECLARE_DYNAMIC_MULTICAST_DELEGATE_TwoParams( FOnNavigateBorder, EUINavigation, Navigation, FGeometry, CurrentFocusGeometry );

/** How the best cell in a direction is found. Each style compares several measures, one after the other. */
UENUM( BlueprintType )
enum class EKRGridNavigationStyle : uint8
{
	/** The gap in the direction, then the distance of the centres. */
	PreferLeastNavigationDistance,
	/** How far the cell is off the line of the direction, then how far it reaches sideways, then the distance of the centres. */
	PreferLeastPerpendicularDistance,
};

/** Moves the focus across a grid whose cells need neither have the same size nor line up. Content gives it the cells. */
UCLASS()
class TESSELLARIS_API UKRGridNavigationHelper : public UUserWidget
{
	GENERATED_BODY()

public:
	void NativeConstruct() override;

	/** Replaces the cells, and makes each of them ask this widget when a key moves the focus out of it. */
	UFUNCTION( BlueprintCallable, Category = "Navigation" )
	void SetupNavigation( const TArray<UWidget*>& widgets );
	/** Returns the widget that the focus moves to from where it is. Returns null, and broadcasts mOnNavigateBorder, at the edge of the grid. */
	UFUNCTION( BlueprintCallable, Category = "Navigation" )
	UWidget* DoNavigation( EUINavigation NavigationDirection );
	/** Returns the widget that the focus would move to from the pivot; null if there is none, or if the pivot is not constructed. */
	UFUNCTION( BlueprintCallable, Category = "Navigation" )
	UWidget* FindNextGridWidget( const UWidget* Pivot, EUINavigation NavigationDirection ) const;

	/** Whether moves up and down keep to the column that the last move to the left or right has reached. */
	UPROPERTY( EditAnywhere, BlueprintReadWrite, Category = "Navigation" )
	bool mKeepColumn = false;

	/** Broadcast when there is no cell in the direction. */
	UPROPERTY( BlueprintAssignable, Category = "Navigation" )
	FOnNavigateBorder mOnNavigateBorder;

	UPROPERTY( EditAnywhere, BlueprintReadWrite, Category = "Navigation" )
	EKRGridNavigationStyle mVerticalNavigationStyle = EKRGridNavigationStyle::PreferLeastNavigationDistance;

	UPROPERTY( EditAnywhere, BlueprintReadWrite, Category = "Navigation" )
	EKRGridNavigationStyle mHorizontalNavigationStyle = EKRGridNavigationStyle::PreferLeastPerpendicularDistance;

private:
	/** Forgets the column unless a key has moved the focus. */
	void HandleSlateFocusChanging( const FFocusEvent& focusEvent, const FWeakWidgetPath& oldPath, const TSharedPtr<SWidget>& oldWidget,
		const FWidgetPath& newPath, const TSharedPtr<SWidget>& newWidget );
	UWidget* FindNextGridWidget( const SWidget& pivot, EUINavigation direction ) const;
	/** Returns the measures of a cell, the most important first. The first one is negative if the cell does not lie in the direction. */
	FVector3f GetDistances( const FGeometry& pivot, const FGeometry& candidate, EUINavigation direction ) const;

	TArray<TWeakObjectPtr<UWidget>> mCells;
	/** The X coordinate of the column, in pixels of the window; negative for none. */
	double mKeptColumn = -1.0;
};
