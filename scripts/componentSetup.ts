import '#ui/theme/themes.css'
import '#ui/theme/scales.css'
import '#ui/theme/base.css'
