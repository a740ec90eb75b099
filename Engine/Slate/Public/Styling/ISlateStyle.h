#pragma once

#include "Styling/SlateTypes.h"

/** A set of styles and colours that are found by name. */
class SLATE_API ISlateStyle
{
public:
	virtual ~ISlateStyle() = default;

	/** Returns the default style of the type if the set has none of this name and type. */
	template<typename WidgetStyleType> const WidgetStyleType& GetWidgetStyle(FName DesiredStyleName) const
	{
		const FSlateWidgetStyle* const Style = GetWidgetStyleInternal(WidgetStyleType::TypeName, DesiredStyleName);
		return Style ? static_cast<const WidgetStyleType&>(*Style) : WidgetStyleType::GetDefault();
	}
	/** Returns white if there is no such colour. */
	virtual const FSlateColor GetSlateColor(const FName PropertyName) const = 0;

protected:
	virtual const FSlateWidgetStyle* GetWidgetStyleInternal(const FName DesiredTypeName, const FName StyleName) const = 0;
};
