#pragma once

#include "Styling/CoreStyle.h"

/** The styles of the running application. A shell: they are the core styles. */
class SLATE_API FAppStyle
{
public:
	static const ISlateStyle& Get() { return FCoreStyle::Get(); }
	static const FSlateBrush* GetBrush(FName PropertyName) { return Get().GetBrush(PropertyName); }
	static FSlateColor GetSlateColor(FName PropertyName) { return Get().GetSlateColor(PropertyName); }
	template<typename WidgetStyleType> static const WidgetStyleType& GetWidgetStyle(FName PropertyName)
	{
		return Get().GetWidgetStyle<WidgetStyleType>(PropertyName);
	}
};
