/*
 * Stores styles and colours under names in two separate maps, which the lookups inherited from
 * ISlateStyle read.
 */
#pragma once

#include "Styling/ISlateStyle.h"

/** A set of styles that code fills. */
class SLATE_API FSlateStyleSet : public ISlateStyle
{
public:
	template<typename WidgetStyleType>
		requires std::is_base_of_v<FSlateWidgetStyle, WidgetStyleType>
	void Set(FName PropertyName, const WidgetStyleType& InStyle)
	{
		/* Keeps a copy, so later changes to InStyle have no effect. The key is the name alone: a
		   second style of another type under the same name replaces the first. */
		WidgetStyles.Add(PropertyName, MakeShared<WidgetStyleType>(InStyle));
	}
	void Set(FName PropertyName, const FSlateColor& InColor) { Colors.Add(PropertyName, InColor); }

	virtual const FSlateColor GetSlateColor(const FName PropertyName) const override;

protected:
	virtual const FSlateWidgetStyle* GetWidgetStyleInternal(const FName DesiredTypeName, const FName StyleName) const override;

private:
	TMap<FName, TSharedPtr<FSlateWidgetStyle>> WidgetStyles;
	TMap<FName, FSlateColor> Colors;
};
