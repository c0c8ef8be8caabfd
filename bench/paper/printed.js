// Makes a page ready for paper: [sentences, photographs, callback].
const [sentences, photos, done] = arguments;
const LATIN = /\b(lorem|ipsum|dolor|amet|consectetur|adipisc\w+|eiusmod|tempor|labore|aliqua\w*|veniam|nostrud|sed|elit|quis|nulla|vel|eget|nibh|quam|enim|erat|massa)\b/gi;
const sheet = document.createElement('style');
sheet.textContent = '*{letter-spacing:normal!important;animation:none!important;transition:none!important;text-shadow:none!important}' +
  '.plain::before,.plain::after{content:none!important}';
document.head.append(sheet);
const all = () => [...document.body.querySelectorAll('*')];
const inline = e => /^(inline|none|contents)$/.test(getComputedStyle(e).display);

const texts = document.createTreeWalker(document.body, NodeFilter.SHOW_TEXT);
for (let next = 0; texts.nextNode() && sentences.length;) {
  const node = texts.currentNode, words = node.data.trim().split(/\s+/);
  if ((node.data.match(LATIN) || []).length < Math.max(1, words.length / 4)) continue;
  const english = [];
  while (english.length < words.length) english.push(...sentences[next++ % sentences.length].split(/\s+/));
  node.data = english.slice(0, words.length).join(' ') + ' ';
}

// What nobody sees on paper: hidden text, signs of icon fonts, what something else covers.
for (const e of all()) {
  const style = getComputedStyle(e);
  const shown = [e, ...e.querySelectorAll('*')].some(x => getComputedStyle(x).visibility === 'visible');
  if (/^(SCRIPT|NOSCRIPT|IFRAME|VIDEO|AUDIO)$/.test(e.tagName) || style.opacity < 0.2 || !shown) { e.remove(); continue; }
  if (style.position === 'fixed') e.style.position = 'absolute';
  if (['::before', '::after'].some(part => /[\ue000-\uf8ff]/.test(getComputedStyle(e, part).content))) e.classList.add('plain');
}
for (const e of all()) {
  const box = e.getBoundingClientRect(), y = (box.top + box.bottom) / 2;
  if (![...e.childNodes].some(n => n.nodeType === 3 && n.data.trim()) || !box.width || y >= innerHeight) continue;
  const top = document.elementFromPoint((box.left + box.right) / 2, y);
  if (top && !e.contains(top) && !top.contains(e) && getComputedStyle(top).position !== 'static') e.remove();
}

const loaded = [...document.images].filter(i => !i.naturalWidth && photos.length).map((image, n) => new Promise(ready => {
  Object.assign(image.style, {objectFit: 'cover', minWidth: '90px', minHeight: '60px', maxHeight: '240px'});
  image.removeAttribute('srcset');
  image.onload = image.onerror = ready;
  image.src = photos[n % photos.length];
}));

// A block that is isolated is painted as a whole, so that floats and placed blocks don't come out of turn.
for (const e of [document.body, ...all()]) {
  if (inline(e) || e.closest('svg')) continue;
  e.style.isolation = 'isolate';
  if ([...e.children].every(inline) || /flex|grid|table/.test(getComputedStyle(e).display)) continue;
  for (const part of [...e.childNodes].filter(n => n.textContent.trim() && (n.nodeType === 3 || n.nodeType === 1 && inline(n)))) {
    const whole = document.createElement('span');
    part.replaceWith(whole);
    whole.append(part);
    whole.style.isolation = 'isolate';
  }
}
Promise.race([Promise.all(loaded), new Promise(ready => setTimeout(ready, 4000))]).then(() => document.fonts.ready).then(done);
